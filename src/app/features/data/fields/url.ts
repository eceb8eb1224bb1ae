/*
 * Draws a web address field of a database entry: an input bound to the form control while editing,
 * otherwise the stored address as a link or plain text, and nothing at all when the content is
 * empty.
 */
import { Component, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { CoreLinkDirective } from '@/directives/link';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';

/** The address of a web page. */
@Component({
  selector: 'addon-mod-data-field-url',
  imports: [AddonModDataFieldInputComponent, CoreLinkDirective, IonInput, ReactiveFormsModule],
  template: `
    @if (!isShowOrListMode()) {
      <addon-mod-data-field-input [of]="this" [control]="control()">
        <ion-input
          type="url"
          fill="outline"
          [formControl]="control()"
          [placeholder]="field().name"
          [aria-label]="field().name"
        />
      </addon-mod-data-field-input>
    } @else if (content()) {
      @if (autoLink()) {
        <a core-link [capture]="true" [href]="address()">{{ displayValue() }}</a>
      } @else {
        <ng-container>{{ displayValue() }}</ng-container>
      }
    }
  `,
})
export class AddonModDataFieldUrlComponent extends AddonModDataFieldComponent {
  /**
   * Params arrive as strings, so only the exact text '1' turns the link on; an absent param leaves
   * plain text.
   */
  protected readonly autoLink = computed(() => this.field().param1 === '1');
  /**
   * The first non-empty text wins: one set for the whole field, then the entry's own, then the
   * bare address. Because of ||, an empty string falls through too.
   */
  protected readonly displayValue = computed(() => this.field().param2 || this.value()?.content1 || this.content());
  /** People also write addresses as they say them. */
  protected readonly address = computed(() =>
    /^[a-z][a-z0-9+.-]*:/i.test(this.content()) ? this.content() : `http://${this.content()}`,
  );
}
