/*
 * Derives what a module's row shows from its record, and passes on what the user does with it.
 * Download states live in a shared service: an effect asks for missing ones, a computed value
 * follows them, and so a download started elsewhere shows here as well. Taps on the row run the
 * handler's action, while downloads and completion report to the owner through outputs. Without a
 * module the row has neutral values and its actions do nothing to a record.
 */
import { Component, computed, effect, input, linkedSignal, output, signal, untracked } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDownloadRefreshComponent } from '@/components/download-refresh/download-refresh';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreDomUtils } from '@/singletons/companions';
import type { CoreDownloadStatus } from '@/singletons/constants';
import { CoreModuleIconComponent } from '../module-icon/module-icon';
import { CoreCourseModuleCompletionComponent } from '../module-completion/module-completion';
import type { CoreCourseCompletionChangedData } from '../../services/completion';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourseModuleStates } from '../../services/module-states';
import type {
  CoreCourseModuleHandlerButton,
  CoreCourseModuleRecord,
  CoreCourseSectionRecord,
} from '../../services/records';

/** In pixels. */
const MAX_DESCRIPTION_HEIGHT = 80;

/** What `statusChanged` of a module's row carries. */
export interface CoreCourseModuleStatusChangedData {
  cmId: number;
  status: CoreDownloadStatus;
}

/** The row of a module, wherever some are listed. */
@Component({
  selector: 'core-course-module',
  imports: [
    CoreCourseModuleCompletionComponent,
    CoreDownloadRefreshComponent,
    CoreFormatTextDirective,
    CoreModuleIconComponent,
    IonIcon,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './module.html',
  styleUrl: './module.css',
})
export class CoreCourseModuleComponent {
  readonly module = input<CoreCourseModuleRecord>();
  readonly courseId = input.required<number>();
  /** The one that it stands in. */
  readonly section = input<Pick<CoreCourseSectionRecord, 'visible'>>();
  readonly downloadEnabled = input(false);

  readonly completionChanged = output<CoreCourseCompletionChangedData>();
  /** A tap has opened the module. */
  readonly opened = output<void>();
  readonly statusChanged = output<CoreCourseModuleStatusChangedData>();

  protected readonly data = computed(() => this.module()?.handlerData);
  /**
   * Only an explicit false closes the module; a record without the field counts as open.
   */
  protected readonly isAvailable = computed(() => this.module()?.uservisible !== false);
  protected readonly opens = computed(() => this.isAvailable() && !!this.data()?.action);
  protected readonly isDimmed = computed(() => this.module()?.visible === 0 || !this.isAvailable());
  /**
   * For a module with visible 0 this is true without a section or in one with visible 1, and false
   * in one with visible 0 or no value. The row is dimmed in all these cases.
   */
  protected readonly isHidden = computed(() => {
    const section = this.section();
    // A hidden section says so for all that is in it.
    return this.module()?.visible === 0 && (!section || !!section.visible);
  });
  /** A few plain words need no measuring, which takes long in a list. */
  protected readonly descriptionHeight = computed(() =>
    /^[^<&]{0,60}$/.test(this.module()?.description ?? '') ? undefined : MAX_DESCRIPTION_HEIGHT,
  );
  /**
   * Can be set from within after a change by the user, and starts over from the record when
   * another module is passed in.
   */
  protected readonly completion = linkedSignal(() => this.module()?.completiondata);

  protected readonly spinner = signal(false);
  protected readonly isBusy = computed(() => this.spinner() || !!this.data()?.spinner);
  private readonly state = computed(() => {
    const module = this.module();
    // The service hands out a signal, and it is read right here, so a later change of the state
    // reaches the row. With downloads disabled there is no state, hence no status either.
    return module && this.downloadEnabled() ? CoreCourseModuleStates.instance.of(module)() : undefined;
  });
  protected readonly downloadStatus = computed(() => this.state()?.status);
  protected readonly canCheckUpdates = computed(() => this.state()?.canCheckUpdates ?? false);

  constructor() {
    effect(() => {
      const module = this.module();
      if (module && this.downloadEnabled()) {
        // Read outside `untracked`, so another course runs the effect again. What the service
        // reads while loading must not do so, or a state it stores could set off the next load.
        const courseId = this.courseId();
        untracked(() => void CoreCourseModuleStates.instance.loadMissing(module, courseId));
      }
    });
  }

  moduleClicked(event: Event): void {
    event.stopPropagation();
    if (this.opens()) {
      // The owner hears of it before the action starts, and doesn't wait for its end.
      this.opened.emit();
      void this.data()?.action?.();
    }
  }

  /** @param refresh Whether there is a copy already. */
  async download(refresh: boolean): Promise<void> {
    const module = this.module();
    // One download at a time for this row; further taps are ignored until the spinner is gone.
    if (!module || this.spinner()) {
      return;
    }
    this.spinner.set(true);
    try {
      await CoreCourseHelper.instance.downloadModule(module, this.courseId(), refresh);
      // Read after the download, so it is the state that the service holds by then. If there is
      // none, as with downloads disabled, nothing is emitted.
      const status = this.downloadStatus();
      if (status) {
        this.statusChanged.emit({ cmId: module.id, status });
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordownloading', true);
    } finally {
      // Also after a failure, so that the user can try again.
      this.spinner.set(false);
    }
  }

  buttonClicked(event: Event, button: CoreCourseModuleHandlerButton): void {
    event.preventDefault();
    // Keeps the tap from reaching the row, which would open the module as well.
    event.stopPropagation();
    void button.action(event);
  }

  protected completionHasChanged(data: CoreCourseCompletionChangedData): void {
    const module = this.module();
    if (module) {
      // Everybody who holds the record sees it.
      module.completiondata = data.completion;
      // Writing to the record alone changes no signal, so the row would keep showing the old
      // completion without this.
      this.completion.set(data.completion);
    }
    // Passed on even if there is no module here to update.
    this.completionChanged.emit(data);
  }
}
