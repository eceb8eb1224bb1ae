/*
 * Shows the markup that goes with the classes core-facts, core-hint and core-actions, on a card, a
 * paragraph and a row of buttons.
 */
import { Component } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { GalleryState } from '../state';

/**
 * No styles are declared here, so the look of these classes has to come from the global ones. Each
 * term and its value share a div, which HTML allows within a dl, so that a pair can be laid out as
 * one block. The arrow is hidden from screen readers because the word "Start" already names the
 * button.
 */
@Component({
  selector: 'app-gallery-facts-actions',
  imports: [GalleryState, IonBadge, IonButton, IonCard, IonIcon],
  template: `
    <app-gallery-state name="core-facts, core-hint, core-actions: the start of every activity">
      <ion-card>
        <dl class="core-facts">
          <div>
            <dt>Submission</dt>
            <dd><ion-badge color="medium">Nothing submitted</ion-badge></dd>
          </div>
          <div>
            <dt>Due</dt>
            <dd>Thursday, 14 January 2027, 14:55</dd>
          </div>
          <div class="long">
            <dt>Shown after submission</dt>
            <dd>Thank you! The next trip will be better.</dd>
          </div>
        </dl>
      </ion-card>
      <p class="core-hint">This package is downloaded when you open it.</p>
      <div class="core-actions">
        <ion-button fill="outline">Preview</ion-button>
        <ion-button>Start<ion-icon slot="end" name="arrow-forward" aria-hidden="true" /></ion-button>
      </div>
    </app-gallery-state>
  `,
})
export class FactsActionsExample {}
