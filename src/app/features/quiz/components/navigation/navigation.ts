/*
 * Lists the questions of an attempt in a modal and passes the user's choice back to the page that
 * opened it. The list keeps no state of its own: it reads the signals of its host, so a changed
 * question or page shows up while the modal is open. Choosing a question or switching the mode
 * calls the host first and then closes the modal.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, Signal, computed, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import type { CoreQuestionRecord } from '@/features/question';
import { ModalController } from '@/singletons/platform';

/** What the list needs of the page that opens it. It stays up to date while it is open. */
export interface AddonModQuizNavigationHost {
  readonly navigation: Signal<readonly CoreQuestionRecord[]>;
  /** The page of the attempt that is shown; nothing while its summary is. */
  readonly currentPage: Signal<number | undefined>;
  /**
   * Optional, like the members below it except the types' own signals: a host without several
   * pages or a mode to switch can leave them out.
   */
  readonly numPages?: Signal<number>;
  readonly showAll?: Signal<boolean>;
  /** @param page -1: the summary. */
  changePage?(page: number, fromNavigation?: boolean, slot?: number): unknown;
  switchMode?(): unknown;
}

interface StateMark {
  icon: string;
  color: string;
  label: string;
}

/**
 * Keyed by the state class of a question. A state that isn't listed here gets no mark.
 */
const MARKS: Readonly<Record<string, StateMark>> = {
  'core-question-requiresgrading': {
    icon: 'fa-question-circle',
    color: 'warning',
    label: 'core.question.requiresgrading',
  },
  'core-question-correct': { icon: 'fa-check', color: 'success', label: 'core.question.correct' },
  'core-question-partiallycorrect': {
    icon: 'fa-check-square',
    color: 'warning',
    label: 'core.question.partiallycorrect',
  },
  'core-question-incorrect': { icon: 'fa-remove', color: 'danger', label: 'core.question.incorrect' },
  'core-question-notanswered': { icon: 'fa-remove', color: 'danger', label: 'core.question.notanswered' },
};

/** The questions of an attempt, to jump to one of them. */
@Component({
  selector: 'page-addon-mod-quiz-navigation-modal',
  imports: [
    CoreFaIconDirective,
    CoreModalHeaderComponent,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './navigation.html',
  styleUrl: './navigation.css',
})
export class AddonModQuizNavigationModalPage {
  readonly page = input.required<AddonModQuizNavigationHost>();
  readonly isReview = input(false);

  /**
   * A host that doesn't tell its number of pages counts as having 0, so switching is offered from
   * two pages on.
   */
  protected readonly canSwitch = computed(() => (this.page().numPages?.() ?? 0) > 1);
  /**
   * Runs again when the host's questions or page change. With currentPage 2, the questions whose
   * page is 2 are current; on the summary it is undefined and matches no page number.
   */
  protected readonly items = computed(() => {
    const host = this.page();
    const currentPage = host.currentPage();
    return host.navigation().map((question) => ({
      question,
      isCurrent: question.page === currentPage,
      mark: MARKS[question.stateClass ?? ''] as StateMark | undefined,
    }));
  });

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  /**
   * The true tells the host that the request comes from this list. Its result isn't awaited, so
   * the modal closes while the page may still be loading.
   */
  protected loadPage(page: number, slot?: number): void {
    this.page().changePage?.(page, true, slot);
    this.closeModal();
  }

  protected switchMode(): void {
    this.page().switchMode?.();
    this.closeModal();
  }
}
