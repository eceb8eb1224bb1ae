/*
 * Lists the work that a site refused as cards, each of which can be copied or discarded. `load`
 * reads the entries of one account into `work`, `shown` filters them by course and module, and
 * `inPieces` joins entries of the same group into one card. `discard` does the reverse: from the
 * one entry that a card carries it finds the rest of the group again. All reading and removing
 * uses the account that was current when the component was created.
 */
import { Component, computed, effect, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreOutboxAbout, refusals } from '@/services/sync/outbox';
import { CoreRefusedWork, getRefusedWork } from '@/services/sync/refused-work';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites, CoreUtils } from '@/singletons/companions';
import { CoreFilesComponent } from '../files/files';
import { CoreNotSentComponent } from '../not-sent/not-sent';

/** One card. */
interface RefusedPiece extends CoreRefusedWork {
  /**
   * Key of the card, not of the entry: `inPieces` replaces the entry's own id, which stays
   * available under `entry.id`.
   */
  id: string;
  written: readonly string[];
  /** Where it belongs. HTML. */
  place?: string;
}

/**
 * What a site refused, to be read, copied or given up. It stands where people look for their work when the place where
 * they did it is gone, closed or hidden.
 */
@Component({
  selector: 'core-refused-work',
  imports: [CoreFilesComponent, CoreFormatTextDirective, CoreNotSentComponent, IonButton, IonCard, TranslatePipe],
  template: `
    @for (one of shown(); track one.id) {
      <ion-card>
        @if (one.place; as place) {
          <h2><core-format-text [text]="place" [filter]="false" /></h2>
        }
        <core-not-sent [refusal]="one.entry.refusal" />
        <div #words class="words">
          @for (text of one.written; track $index) {
            <core-format-text [text]="text" [filter]="false" />
          }
        </div>
        <core-files [files]="one.files" />
        @if (one.written.length) {
          <ion-button fill="outline" (click)="copy(words)">{{ 'core.copytoclipboard' | translate }}</ion-button>
        }
        <ion-button fill="clear" color="danger" (click)="discard(one)">{{ 'core.discard' | translate }}</ion-button>
      </ion-card>
    }
  `,
  styles: `
    ion-card {
      padding: var(--core-space-3) var(--core-space-4);
    }

    h2 {
      margin: 0 0 var(--core-space-1);
      font-size: var(--core-text-body);
      font-weight: 600;
    }

    .words {
      margin-block: var(--core-space-2);
      color: var(--ion-text-color);
      font-size: var(--core-text-body);
      line-height: 1.5;
    }
  `,
})
export class CoreRefusedWorkComponent {
  /** Only what was done in this course. */
  readonly courseId = input<number>();
  /** Only what was done in this module. */
  readonly cmId = input<number>();
  /** Modules that show it themselves. */
  readonly openModules = input<readonly number[]>([]);

  /** Tells it, for screens that show the work of many places. */
  readonly placeOf = input<(about: CoreOutboxAbout) => Promise<string>>();

  /** Another account may open while a question is on the screen, and has rows with the same numbers. */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly work = signal<readonly (CoreRefusedWork & { place?: string })[]>([]);
  /**
   * An input left undefined lets everything through, because undefined is in both lists; a given
   * number has to equal that of the entry. Entries without a module are looked up as 0 in
   * `openModules`. For example, with `courseId` 4 an entry of course 4 stays, while one of course
   * 5 or of no course is left out.
   */
  protected readonly shown = computed(() =>
    inPieces(
      this.work().filter(
        ({ entry: { about } }) =>
          [about.courseId, undefined].includes(this.courseId()) &&
          [about.cmId, undefined].includes(this.cmId()) &&
          !this.openModules().includes(about.cmId ?? 0),
      ),
    ),
  );

  constructor() {
    effect(() => {
      // Its value is dropped: the call makes the effect depend on it, so that the list is read
      // again when refusals change.
      refusals();
      void this.load();
    });
  }

  /**
   * Takes the text as rendered, without markup, from the words of the one card whose button was
   * pressed.
   */
  protected copy(words: HTMLElement): void {
    void CoreUtils.instance.copyToClipboard(words.innerText);
  }

  /**
   * Nothing is removed unless the question is confirmed. The card holds the entry that was merged
   * last, so the others of its group are fetched from the outbox by item.
   */
  protected async discard({ outbox, entry }: CoreRefusedWork): Promise<void> {
    if (await promiseWorks(CoreDomUtils.instance.showDeleteConfirm())) {
      const { group } = entry.about;
      // Also what has no words.
      const others = group === undefined ? [] : await outbox.list(entry.item, this.siteId);
      // Entries of the group that were not refused stay in the outbox, as does the entry itself in
      // this list, since it is removed separately below.
      const same = others.filter(({ id, refusal, about }) => id !== entry.id && refusal && about.group === group);
      await Promise.all([entry, ...same].map((one) => outbox.remove(one, this.siteId)));
    }
  }

  private async load(): Promise<void> {
    // A failed read counts as no refused work, and the cards disappear.
    const work = (await ignoreErrors(getRefusedWork(this.siteId))) ?? [];
    const placed = work.map(async (one) => {
      const { about } = one.entry;
      // A place stored with the entry wins; `placeOf` is asked just for entries without one.
      return { ...one, place: about.place ?? (await this.placeOf()?.(about)) };
    });
    // Set once, when all places are known, so that cards don't appear first without their heading.
    this.work.set(await Promise.all(placed));
  }
}

/**
 * Cards keep the order in which their first entry came, since a Map leaves a key in its position
 * when its value is replaced.
 */
function inPieces(work: readonly (CoreRefusedWork & { place?: string })[]): RefusedPiece[] {
  const pieces = new Map<string, RefusedPiece>();
  for (const one of work) {
    const { id: entryId, item, about } = one.entry;
    // In an outbox "Notes", an entry with id 7 and no group gets "Notes,7" and a card to itself.
    // Two entries of item 5 in group 2 both get "Notes,5,2" and share one. The name keeps equal
    // numbers of different outboxes apart.
    const id = [one.outbox.name, ...(about.group === undefined ? [entryId] : [item, about.group])].join();
    const { written = [], files = [] } = pieces.get(id) ?? {};
    // Words and files add up in the order of the entries; everything else, such as the refusal and
    // the place, comes from the latest entry of the group.
    pieces.set(id, { ...one, id, written: [...written, ...about.written], files: [...files, ...one.files] });
  }
  return [...pieces.values()];
}
