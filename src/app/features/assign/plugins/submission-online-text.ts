/*
 * Shows the online text of a submission, or an editor for it when `edit` is set. The editor works
 * on a form control, while a signal follows its contents so that the word count stays current.
 * Both are filled once at the start, and only then is the editor drawn. On saving, `getInput`
 * turns the control's text into what the site takes and adds a message if the word limit is
 * exceeded.
 */
import { Component, OnInit, computed, input, signal } from '@angular/core';
import { FormControl } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModAssignProvider } from '../services/assign';
import type { AddonModAssignAssign, AddonModAssignPlugin } from '../services/assign-records';
import { textOf } from '../services/plugin-records';
import type { AddonModAssignPluginInput, AddonModAssignSubmissionEditor } from '../services/submission-delegate';
import { onlineTextInput } from './submission-inputs';

const TOO_LONG = 'addon.mod_assign_submission_onlinetext.wordlimitexceeded';

/** A text that is written in the app or on the site. */
@Component({
  selector: 'addon-mod-assign-submission-online-text',
  imports: [CoreFormatTextDirective, CoreRichTextEditorComponent, IonItem, IonItemDivider, IonLabel, TranslatePipe],
  template: `
    @if (edit()) {
      @if (loaded()) {
        <ion-item-divider>
          <ion-label>{{ plugin().name }}</ion-label>
        </ion-item-divider>
        @if (wordLimitEnabled()) {
          <ion-item>
            <ion-label class="ion-text-wrap" role="status">
              <h2>{{ 'addon.mod_assign.wordlimit' | translate }}</h2>
              <p [class.text-danger]="words() > limit()">
                {{ 'core.numwords' | translate: { $a: words() } }} / {{ configs()['wordlimit'] }}
              </p>
            </ion-label>
          </ion-item>
        }
        <ion-item lines="none">
          <core-rich-text-editor
            [control]="control"
            [placeholder]="plugin().name"
            name="onlinetext_editor_text"
            [component]="component"
            [componentId]="assign().cmid"
            [autoSave]="true"
            contextLevel="module"
            [contextInstanceId]="assign().cmid"
            elementId="onlinetext_editor"
            [draftExtraParams]="{ userid: currentUserId, action: 'editsubmission' }"
            (contentChanged)="onChange($event)"
          />
        </ion-item>
      }
    } @else if (text()) {
      <ion-item>
        <ion-label class="ion-text-wrap">
          <h2>{{ plugin().name }}</h2>
          @if (words(); as count) {
            <p>{{ 'addon.mod_assign.numwords' | translate: { $a: count } }}</p>
          }
          <core-format-text
            [text]="text()"
            [component]="component"
            [componentId]="assign().cmid"
            [maxHeight]="80"
            [fullOnClick]="true"
            [fullTitle]="plugin().name"
            contextLevel="module"
            [contextInstanceId]="assign().cmid"
            [courseId]="assign().course"
          />
        </ion-label>
      </ion-item>
    }
  `,
})
export class AddonModAssignSubmissionOnlineTextComponent implements AddonModAssignSubmissionEditor, OnInit {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  readonly configs = input<Record<string, string>>({});
  readonly edit = input(false);

  protected readonly component = AddonModAssignProvider.COMPONENT;
  protected readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();
  /**
   * Non-nullable, so that its value is a string even after a reset and can be passed on without a
   * check.
   */
  protected readonly control = new FormControl('', { nonNullable: true });
  /**
   * Holds the editor back until the control has its text.
   */
  protected readonly loaded = signal(false);
  /** What stands in the editor. */
  private readonly edited = signal('');

  protected readonly text = computed(() => textOf(this.plugin()));
  /**
   * Counts what is being written in edit mode, and the stored text otherwise.
   */
  protected readonly words = computed(() =>
    CoreTextUtils.instance.countWords(this.edit() ? this.edited() : this.text()),
  );
  protected readonly wordLimitEnabled = computed(() => this.configs()['wordlimitenabled'] === '1');
  /**
   * Not a number when the setting is missing. Comparisons with it are false, so no text then
   * counts as too long.
   */
  protected readonly limit = computed(() => Number(this.configs()['wordlimit']));

  /**
   * Inputs can't be read before this point: a required input throws in the constructor. As this
   * runs once, a plugin record that arrives later doesn't overwrite what the user has typed. It
   * does change `text()`, however, and with it the files that `getInput` uses to restore
   * addresses.
   */
  ngOnInit(): void {
    this.control.setValue(this.text());
    this.edited.set(this.text());
    this.loaded.set(true);
  }

  getInput(): AddonModAssignPluginInput {
    // Exactly the limit is still allowed: with a limit of 100, a text of 100 words passes and one
    // of 101 gets the message. An empty `problem` means that there is nothing to object to. The
    // count comes from the signal and the text from the control, so `onChange` has to keep the two
    // in step.
    const [limit, count] = [this.limit(), this.words()];
    // The site would refuse it, perhaps when it is too late to shorten it.
    const problem =
      this.wordLimitEnabled() && count > limit ? Translate.instance.instant(TOO_LONG, { limit, count }) : '';
    return { ...onlineTextInput(this.plugin(), this.control.value), problem };
  }

  /**
   * A form control's value isn't a signal, so without this copy the word count would stand still
   * while the user types.
   */
  protected onChange(text: string): void {
    this.edited.set(text);
  }
}
