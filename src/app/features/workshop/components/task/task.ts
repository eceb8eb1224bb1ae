/*
 * Shows a task as an item with an icon for its state and emits run on a click, leaving it to the
 * parent to act. The task's code and link decide whether the item behaves as a button, and its
 * completed value picks the icon by way of readState and STATES.
 */
import { Component, computed, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { AddonModWorkshopTask } from '../../services/workshop-records';

interface TaskState {
  icon: string;
  color?: string;
  /** The key of what it means. */
  label: string;
}

/**
 * For a task without any completed value, which differs from the empty key below: that one means
 * not done.
 */
const NO_STATE: TaskState = { icon: 'radio-button-off', label: 'addon.mod_workshop.taskopen' };
/**
 * The keys are what readState returns. A string without an entry gives no state, and the template
 * then draws no icon.
 */
const STATES: Readonly<Record<string, TaskState>> = {
  '': { icon: 'close-circle', color: 'danger', label: 'addon.mod_workshop.tasknotdone' },
  info: { icon: 'information-circle', color: 'secondary', label: 'addon.mod_workshop.taskinfo' },
  '1': { icon: 'checkmark-circle', color: 'success', label: 'addon.mod_workshop.taskdone' },
};

/** Something that the user has to do in a workshop. */
@Component({
  selector: 'addon-mod-workshop-task',
  imports: [CoreFormatTextDirective, IonIcon, IonItem, IonLabel, TranslatePipe],
  template: `
    @let one = task();
    <ion-item [button]="leadsOn()" [detail]="false" [class.item-dimmed]="dimmed()" (click)="run.emit()">
      @if (state(); as state) {
        <ion-icon slot="start" [name]="state.icon" [color]="state.color" [attr.aria-label]="state.label | translate" />
      }
      <ion-label class="ion-text-wrap">
        <h2>{{ one.title }}</h2>
        @if (one.details) {
          <core-format-text [text]="one.details" [filter]="false" />
        }
      </ion-label>
      @if (opensLink()) {
        <ion-icon slot="end" name="open" [attr.aria-label]="'core.openinbrowser' | translate" />
      }
    </ion-item>
  `,
  // The card is edge enough for the last one.
  styles: `
    :host(:last-child) ion-item {
      --inner-border-width: 0;
      --border-width: 0;
    }
  `,
})
export class AddonModWorkshopTaskComponent {
  readonly task = input.required<AddonModWorkshopTask>();
  readonly dimmed = input(false);
  /**
   * Emitted on every click, also when leadsOn is false, so the parent has to cope with tasks that
   * lead nowhere.
   */
  readonly run = output<void>();

  /**
   * A submit task is left out even if it has a link, in step with runTask on the index screen,
   * which doesn't open the browser for it.
   */
  protected readonly opensLink = computed(() => !!this.task().link && this.task().code !== 'submit');
  protected readonly leadsOn = computed(() => this.opensLink() || this.task().code === 'submit');
  protected readonly state = computed((): TaskState | undefined => {
    const { completed } = this.task();
    // Null and undefined are caught first, because readState would turn them into '' and show the
    // task as not done.
    return completed === undefined || completed === null ? NO_STATE : STATES[readState(completed)];
  });
}

/** Some sites send switches. */
function readState(completed: string | number | boolean): string {
  // Strings stay as they are, so 'info' keeps its own entry. True and 1 become '1', while false
  // and 0 become ''.
  return typeof completed === 'string' ? completed : completed ? String(Number(completed)) : '';
}
