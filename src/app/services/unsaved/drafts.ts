import { signal } from '@angular/core';
import type { SQLiteDB } from '@/classes/sqlitedb';
import { CoreSites } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { registerSiteSchema } from '../sites/schemas';
import type { CoreFormActionData } from '../utils/dom/forms';

/** What the user wrote in a field and has neither sent nor given up. */
interface DraftRow {
  /** Which field, of which item. */
  id: string;
  text: string;
  /** What the field held before the user began: with the text, or with the other one if the text is just that. */
  original: string;
  /** The text that the user can go back to, unless that is the original. */
  other: string | null;
  /** In milliseconds. */
  timemodified: number;
}

/** The field that a draft belongs to. */
export interface CoreDraftField {
  text(): string;
  /** Puts a text into the field as if the user had written it. */
  write(text: string): void;
}

const TABLE = 'editor_drafts';

/** At most this much of the writing is lost when the device stops at once. */
const SAVE_AFTER_MS = 500;

registerSiteSchema({
  name: 'CoreRichTextEditorComponent',
  version: 1,
  tables: [
    {
      name: TABLE,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'text', type: 'TEXT', notNull: true },
        { name: 'original', type: 'TEXT', notNull: true },
        { name: 'other', type: 'TEXT' },
        { name: 'timemodified', type: 'INTEGER', notNull: true },
      ],
    },
  ],
});

/**
 * What is done with drafts, one after the other: a field that is opened again must find what was written there just
 * before, and an older text must never replace a newer one.
 */
let work: Promise<void> = Promise.resolve();

/**
 * Keeps what is written in one field, in the database of the site, until its form is sent or given up. When the field is
 * opened again the draft is back in it. If the field's own text has changed since, that one stays and the draft is
 * offered.
 */
export class CoreTextDraft {
  /** Another text that the user can have in the field. */
  readonly other = signal<string | undefined>(undefined);
  /** The key of what the user should know about the draft. */
  readonly message = signal('');
  /** The text in the field was begun over a version that has changed since: it doesn't know of that change. */
  readonly isOutdated = signal(false);

  private id?: string;
  private original = '';
  /** What the field held when the text in it was begun, and the same of the other one; missing where nobody knows. */
  private basis?: string = '';
  private otherBasis?: string;
  /** Only the newest search for a draft counts, and none that began before the form ended. */
  private searches = 0;
  private timer?: ReturnType<typeof setTimeout>;
  private db?: Promise<SQLiteDB>;
  private readonly logger = CoreLogger.getInstance('CoreTextDraft');

  constructor(
    private readonly siteId: string,
    private readonly field: CoreDraftField,
  ) {}

  /** The field is ready, or stands for another item now. Without an id no draft is kept. */
  open(id: string | undefined): void {
    this.saveNow();
    this.id = this.siteId ? id : undefined;
    this.restore();
  }

  /** The screen gives the field a text. Call it while the field still has the one before. */
  begin(original: string): void {
    this.saveNow();
    this.original = original;
    this.restore();
  }

  /** The user wrote something. */
  changed(): void {
    if (this.id) {
      this.timer ??= setTimeout(() => this.saveNow(), SAVE_AFTER_MS);
    }
  }

  /** For moments after which there may be no other. */
  saveNow(): void {
    if (this.timer === undefined) {
      return;
    }
    this.forgetTimer();
    const { id, original, basis, otherBasis } = this;
    const text = this.field.text();
    const otherNow = this.other();
    if (id) {
      this.then(async (db) => {
        // An earlier draft may have been found only after this was written.
        const other = otherNow ?? (original === this.original ? this.other() : undefined);
        const kept = other === original ? undefined : other;
        if (kept === undefined && (!text || text === original)) {
          await db.deleteRecords(TABLE, { id });
        } else {
          const began = (text === original ? otherBasis : basis) ?? '';
          await db.insertRecord(TABLE, { id, text, original: began, other: kept ?? null, timemodified: Date.now() });
        }
      });
    }
  }

  /** What happens to the form of the field. */
  follow(action: CoreFormActionData['action']): void {
    if (action === 'store') {
      this.pause();
    } else if (action === 'return') {
      void this.resume();
    } else {
      this.end();
    }
  }

  /** The outbox has the text: after the app was closed it would be offered as one that was never sent. */
  pause(): void {
    this.forgetTimer();
    this.remove();
  }

  /** The form has it alone again. */
  resume(): Promise<void> {
    this.changed();
    this.saveNow();
    return work;
  }

  /** The text was sent, stored with its form, or given up. */
  end(): void {
    this.forgetTimer();
    this.searches++;
    this.original = this.field.text();
    this.rest(this.original);
    this.tell('');
    this.remove();
  }

  /** Exchanges the text in the field for the other one. */
  swap(): void {
    const next = this.other();
    if (next !== undefined) {
      const wasDraft = this.message() === 'core.editor.draftrestored';
      const previous = this.field.text();
      this.tell(wasDraft ? 'core.editor.draftoffered' : 'core.editor.draftrestored', previous);
      this.rest(this.otherBasis, this.basis);
      this.field.write(next);
    }
  }

  private rest(basis: string | undefined, otherBasis?: string): void {
    this.basis = basis;
    this.otherBasis = otherBasis;
    this.isOutdated.set(basis !== this.original);
  }

  private restore(): void {
    this.tell('');
    this.rest(this.original);
    const search = ++this.searches;
    const { id, original } = this;
    if (!id) {
      return;
    }
    this.then(async (db) => {
      const [row] = await db.getRecords<DraftRow>(TABLE, { id });
      if (!row || search !== this.searches) {
        return;
      }
      if (row.text === original) {
        // The user had set the draft aside.
        this.offer(row.other ?? '', row.original);
      } else if (row.original === original && this.field.text() === original) {
        this.tell('core.editor.draftrestored', row.other ?? original);
        this.rest(original, row.other === null ? original : undefined);
        this.field.write(row.text);
      } else {
        this.offer(row.text, row.original);
      }
    });
  }

  private remove(): void {
    const { id } = this;
    if (id) {
      this.then(async (db) => void (await db.deleteRecords(TABLE, { id })));
    }
  }

  private offer(text: string, basis: string): void {
    if (text && text !== this.field.text()) {
      this.tell('core.editor.draftoffered', text);
      this.rest(this.original, basis);
    }
  }

  private tell(message: string, other?: string): void {
    this.message.set(message);
    this.other.set(other);
  }

  private forgetTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private then(job: (db: SQLiteDB) => Promise<void>): void {
    work = work.then(async () => {
      try {
        await job(await (this.db ??= siteDb(this.siteId)));
        if (this.message() === 'core.editor.draftnotkept') {
          this.message.set(this.other() === undefined ? '' : 'core.editor.draftoffered');
        }
      } catch (error) {
        this.db = undefined;
        this.logger.error('The draft cannot be kept.', error);
        // The user may still copy the text to a safe place.
        this.message.set('core.editor.draftnotkept');
      }
    });
  }
}

async function siteDb(siteId: string): Promise<SQLiteDB> {
  const site = await CoreSites.instance.getSite(siteId);
  // The site may have been opened before this code was loaded.
  await CoreSites.instance.migrateSiteSchemas(site);
  return site.getDb();
}

/** Completes when the device has all that was written until now. */
export function draftsAreKept(): Promise<void> {
  return work;
}
