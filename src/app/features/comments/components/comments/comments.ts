/*
 * Shows how many comments an item has and opens the page with them on a tap. The inputs name the
 * item; a change to them, news about the same item or an invalidated cache leads to `load`, which
 * fetches the count into signals. `loads` numbers the requests, so that only the latest may write
 * its result. `isOld` puts off a reload while the element is out of sight, until its page is
 * returned to.
 */
import {
  Component,
  ElementRef,
  OnChanges,
  OnDestroy,
  SimpleChanges,
  computed,
  inject,
  input,
  output,
  signal,
} from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { onReturnToPage } from '@/services/page-returns';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator, CoreUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { CoreComments, CoreCommentsProvider } from '../../services/comments';
import { CoreCommentsItem, commentsItemKey } from '../../services/comments-item';

/** How many comments an item has, and the way to them. */
@Component({
  selector: 'core-comments',
  imports: [IonSpinner, TranslatePipe],
  templateUrl: 'comments.html',
  styleUrl: 'comments.css',
})
export class CoreCommentsComponent implements OnChanges, OnDestroy {
  readonly contextLevel = input.required<string>();
  readonly instanceId = input.required<number>();
  readonly component = input.required<string>();
  readonly itemId = input.required<number>();
  readonly area = input<string>();
  /** Of the page with the comments. */
  readonly title = input<string>();
  readonly courseId = input<number>();
  /** Not where the screen has a spinner of its own. */
  readonly displaySpinner = input<boolean | string>(true);

  /**
   * May emit true several times before one false, when a load overtakes another; listeners must
   * not count pairs.
   */
  readonly onLoading = output<boolean>();

  /**
   * Read once at creation. While it is true, neither loading nor opening does anything.
   */
  protected readonly disabled = signal(!CoreComments.instance.areCommentsAvailable());
  protected readonly commentsLoaded = signal(false);
  /**
   * Empty until the first count is there, and again after a failed load.
   */
  protected readonly commentsCount = signal('');
  protected readonly countError = signal(false);
  protected readonly spinnerShown = computed(() => !CoreUtils.instance.isFalseOrZero(this.displaySpinner()));

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private loads = 0;
  /** The site has to be asked again, once somebody looks. */
  private isOld = false;

  constructor() {
    listenToSite<CoreCommentsItem>(CoreCommentsProvider.COMMENTS_CHANGED, (item) => {
      // The news may be about any item. Keys are compared because `item()` builds a new object at
      // each call, so the objects themselves would never be equal.
      if (commentsItemKey(item) === commentsItemKey(this.item())) {
        void this.load();
      }
    });
    // A screen was pulled down: this one, or one that covers it.
    listenToSite(CoreEvents.WS_CACHE_INVALIDATED, () => {
      this.isOld = true;
      if (this.element.checkVisibility()) {
        void this.load();
      }
    });
    // A load clears the mark, so returning to a page that is up to date asks nothing.
    onReturnToPage(() => this.isOld && void this.load());
  }

  ngOnChanges(changes: SimpleChanges): void {
    const item = ['contextLevel', 'instanceId', 'component', 'itemId', 'area'];
    // Title, course and spinner don't select other comments, so a change to them loads nothing.
    // The initial inputs come through here too and start the first load.
    if (item.some((name) => changes[name])) {
      void this.load();
    }
  }

  ngOnDestroy(): void {
    // Outdates a load that still runs. Without this it would emit after the component is
    // destroyed, which Angular answers with an error.
    this.loads++;
  }

  openComments(event?: Event): void {
    if (this.disabled() || this.countError()) {
      return;
    }
    // Only a tap that opens something is taken from the surroundings; otherwise it goes on to
    // whatever encloses the component.
    event?.preventDefault();
    event?.stopPropagation();
    // The route's parameter is called `componentName`, so this one field is renamed on the way.
    const { component, ...item } = this.item();
    void CoreNavigator.instance.push('CoreCommentsViewerPage', {
      ...item,
      componentName: component,
      title: this.title(),
      courseId: this.courseId(),
    });
  }

  private item(): CoreCommentsItem {
    return {
      contextLevel: this.contextLevel(),
      instanceId: this.instanceId(),
      component: this.component(),
      itemId: this.itemId(),
      area: this.area(),
    };
  }

  private async load(): Promise<void> {
    if (this.disabled()) {
      return;
    }
    const load = ++this.loads;
    // Cleared before the request and not after it, so that an invalidation during the request
    // marks the item again and isn't forgotten.
    this.isOld = false;
    this.onLoading.emit(true);
    // A failure becomes undefined, which keeps it apart from an item without comments.
    const count = await ignoreErrors(CoreComments.instance.getCommentsCount(this.item()));
    // If load 2 starts while load 1 waits, `loads` is 2 and the reply to load 1 is dropped, even
    // when it comes last.
    if (load !== this.loads) {
      // Another item has come, which tells when it is there; or the screen has gone.
      return;
    }
    this.countError.set(count === undefined);
    this.commentsCount.set(count ?? '');
    this.commentsLoaded.set(true);
    this.onLoading.emit(false);
  }
}
