import { DestroyRef, ElementRef, Injectable, afterNextRender, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router, RouterStateSnapshot } from '@angular/router';
import { fromEvent } from 'rxjs';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { isWorking } from '@/singletons/hold-input';
import { Translate } from '@/singletons/platform';
import { CorePageStacks } from './page-stacks';

/** What a page or a modal that holds the user's work says before it closes. */
export interface CoreLeaveCheck {
  /**
   * Whether something would be lost now; false once it is saved. Without it the page closes without a question. When
   * the browser's window closes, a promise counts as a change, since browsers don't wait.
   */
  hasChanges(): boolean | Promise<boolean>;
  /**
   * Whether the drafts of its texts hold all that would be lost. Who has to sign in again then isn't asked: the page
   * opens once more afterwards, with the drafts in it.
   */
  isInDrafts?(): boolean;
  /** What is asked, where it isn't about changes to give up. */
  question?(): string | undefined;
  /** Comes in place of the question whether to give up the changes. False, or a rejection, keeps the page. */
  canLeave?(): unknown;
  /** The user has given up the changes, and the page closes: drafts and temporary files can go. */
  discard?(): void;
}

/** It leads back to the page that was open. */
const SIGNING_IN_AGAIN = '/login/reconnect';

/**
 * Call it where the page or the modal is made. It is asked when it closes for good, whichever way: not when another
 * page opens over it, nor when the tab changes.
 */
export function askBeforeLeaving(check: CoreLeaveCheck): void {
  const checks = inject(CoreLeaveChecks);
  const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  inject(DestroyRef).onDestroy(checks.add(element, check));
  afterNextRender(() => {
    const modal = element.closest('ion-modal');
    if (modal) {
      let stays = false;
      modal.canDismiss = async (_data?: unknown, role?: string) => {
        // Back pressed again before the question shows waits for the answer, and must not ask once more.
        if (stays && role === 'backdrop') {
          return false;
        }
        stays = !(await checks.canClose([element]));
        setTimeout(() => (stays = false));
        return !stays;
      };
    }
  });
}

/** Asks the pages that hold the user's work before they close. */
@Injectable({ providedIn: 'root' })
export class CoreLeaveChecks {
  private readonly stacks = inject(CorePageStacks);
  private readonly router = inject(Router);
  private readonly checks = new Map<HTMLElement, CoreLeaveCheck>();
  /** The guard runs once for each part of an address. */
  private answered?: { navigation?: number; answer: boolean | Promise<boolean> };

  constructor() {
    // Nothing can be saved any more.
    CoreEvents.on(CoreEvents.LOGOUT, () => this.checks.clear());
    fromEvent(window, 'beforeunload')
      .pipe(takeUntilDestroyed())
      .subscribe((event) => {
        if ([...this.checks.values()].some((check) => check.hasChanges() !== false)) {
          event.preventDefault();
        }
      });
  }

  /** Gives back how to take it out again. */
  add(element: HTMLElement, check: CoreLeaveCheck): () => void {
    this.checks.set(element, check);
    return () => void this.checks.delete(element);
  }

  /** Whether the pages that this navigation closes let it happen. */
  canNavigate(state: RouterStateSnapshot): boolean | Promise<boolean> {
    const navigation = this.router.currentNavigation()?.id;
    if (!this.answered || this.answered.navigation !== navigation) {
      this.stacks.prepareHistoryStep(state);
      const comesBack = state.url.startsWith(SIGNING_IN_AGAIN);
      const answer =
        !this.checks.size ||
        this.canClose(this.stacks.getClosing(state), (check) => comesBack && !!check.isInDrafts?.());
      this.answered = { navigation, answer };
    }
    return this.answered.answer;
  }

  /** Whether the user is in the middle of writing something that isn't saved. */
  isWriting(): boolean {
    return [...this.checks].some(
      ([element, check]) => !element.closest('.ion-page-hidden') && !check.canLeave && check.hasChanges() !== false,
    );
  }

  /** Whether everything may close, before the user signs out for example. */
  canCloseAll(): Promise<boolean> {
    return this.canClose([document.body]);
  }

  /** Whether all that lies in these elements may close. */
  async canClose(
    elements: readonly HTMLElement[],
    isKept: (check: CoreLeaveCheck) => boolean = () => false,
  ): Promise<boolean> {
    const changed: CoreLeaveCheck[] = [];
    for (const [element, check] of this.checks) {
      const isClosing = elements.some((closing) => closing.contains(element));
      if (!isClosing || isKept(check) || !(await hasChanges(check))) {
        continue;
      }
      // A page whose work is being sent closes by itself. Behind that a question would hold up both for ever.
      if (isWorking() || !(await agreesToLeave(check, element))) {
        return false;
      }
      changed.push(check);
    }
    changed.forEach((check) => check.discard?.());
    return true;
  }
}

async function hasChanges(check: CoreLeaveCheck): Promise<boolean> {
  const answer = check.hasChanges();
  if (typeof answer === 'boolean') {
    return answer;
  }
  // It only appears when the answer takes a moment.
  const loading = await CoreDomUtils.instance.showModalLoading();
  try {
    return await answer;
  } catch {
    // Nobody knows, so the user decides.
    return true;
  } finally {
    await loading.dismiss();
  }
}

async function agreesToLeave(check: CoreLeaveCheck, element: HTMLElement): Promise<boolean> {
  try {
    if (check.canLeave) {
      return (await check.canLeave()) !== false;
    }
    // The user must know what is meant when it is not the page on the screen.
    const page = element.closest('.ion-page-hidden') && element.querySelector('ion-title')?.textContent.trim();
    const question = check.question?.() ?? Translate.instance.instant('core.confirmcanceledit');
    return await promiseWorks(CoreDomUtils.instance.showConfirm(question, page || undefined));
  } catch {
    return false;
  }
}
