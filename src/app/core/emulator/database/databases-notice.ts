/*
 * Shows a modal dialog whose text and button follow the signals of `browserDatabases`. `notice`
 * turns the state and `lasting` into one of four cases or nothing, and an effect opens or closes
 * the dialog to match. The buttons ask for the databases, load the page anew or set `understood`;
 * none of them closes the dialog directly.
 */
import { Component, ElementRef, computed, effect, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { browserDatabases } from './databases';

/** Covers the app while this tab can't use the databases, and says what the user can do. */
@Component({
  selector: 'core-databases-notice',
  imports: [IonButton, TranslatePipe],
  template: `
    <dialog #dialog aria-labelledby="core-databases-title" (cancel)="$event.preventDefault()">
      @switch (notice()) {
        @case ('elsewhere') {
          <h1 id="core-databases-title">{{ 'core.databases.elsewhere' | translate }}</h1>
          <p>{{ 'core.databases.elsewherehelp' | translate }}</p>
          <ion-button (click)="useHere()">{{ 'core.databases.usehere' | translate }}</ion-button>
        }
        @case ('failed') {
          <h1 id="core-databases-title">{{ 'core.databases.failed' | translate }}</h1>
          <p>{{ 'core.databases.failedhelp' | translate }}</p>
          <ion-button (click)="tryAgain()">{{ 'core.databases.tryagain' | translate }}</ion-button>
        }
        @case ('full') {
          <h1 id="core-databases-title">{{ 'core.databases.full' | translate }}</h1>
          <p>{{ 'core.databases.fullhelp' | translate }}</p>
          <ion-button (click)="tryAgain()">{{ 'core.databases.tryagain' | translate }}</ion-button>
        }
        @case ('notkept') {
          <h1 id="core-databases-title">{{ 'core.databases.notkept' | translate }}</h1>
          <p>{{ 'core.databases.notkepthelp' | translate }}</p>
          <ion-button (click)="understood.set(true)">{{ 'core.databases.gotit' | translate }}</ion-button>
        }
      }
    </dialog>
  `,
  styles: `
    dialog {
      box-sizing: border-box;
      width: min(26rem, 100vw - 2rem);
      padding: 1.5rem;
      border: 0;
      border-radius: 1rem;
      color: var(--ion-text-color, #1d2125);
      background: var(--ion-background-color, #fff);
      font-family: var(--ion-font-family, inherit);
      text-align: center;
    }
    /* It takes the focus only until its button is there. */
    dialog:focus-visible {
      outline: none;
    }
    dialog::backdrop {
      background: rgb(0 0 0 / 0.6);
    }
    h1 {
      margin: 0;
      font-size: 1.25rem;
    }
    p {
      line-height: 1.5;
    }
  `,
})
export class CoreDatabasesNoticeComponent {
  /**
   * Lives only in this component, so a reload brings the warning back.
   */
  protected readonly understood = signal(false);
  /**
   * Trouble with the state goes before missing storage. With state 'open' and `lasting` false this
   * is 'notkept' until the button sets `understood`; then it is undefined and the dialog closes.
   */
  protected readonly notice = computed(() => {
    const state = browserDatabases.state();
    switch (state) {
      case 'elsewhere':
      case 'taken':
        return 'elsewhere';
      case 'failed':
      case 'full':
        return state;
      default:
        return browserDatabases.lasting() || this.understood() ? undefined : 'notkept';
    }
  });

  private readonly dialog = viewChild.required<ElementRef<HTMLDialogElement>>('dialog');

  constructor() {
    effect(() => {
      const { nativeElement: dialog } = this.dialog();
      // Closing a closed dialog does nothing. A change from 'elsewhere' to 'failed' swaps the
      // content of the open one.
      if (!this.notice()) {
        dialog.close();
      } else if (!dialog.open) {
        // Above everything, and nothing below can be reached meanwhile.
        dialog.showModal();
      }
    });
  }

  /**
   * From 'elsewhere' the dialog stays until the worker reports 'open', or turns to 'failed' after
   * ten seconds; from 'taken' the page reloads.
   */
  protected useHere(): void {
    browserDatabases.takeOver();
  }

  /**
   * After `fail` the promise of `ready` stays rejected and no new worker is started, so only a new
   * page can try again.
   */
  protected tryAgain(): void {
    location.reload();
  }
}
