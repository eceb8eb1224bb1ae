import { Directive, Injector, OnInit, afterNextRender, inject, signal } from '@angular/core';
import { contentOf } from '../services/content';
import { CoreQuestionHost } from './question-host';
import { prepareFields } from './text-fields';
import { CoreQuestionPartComponent } from './question-part';

/** The common ground of all question types: what they show is read once from the HTML of the site. */
@Directive()
export abstract class CoreQuestionTypeComponent<Fields extends object>
  extends CoreQuestionPartComponent
  implements OnInit
{
  protected readonly fields = signal<Fields | undefined>(undefined);
  protected readonly host = inject(CoreQuestionHost);
  private readonly injector = inject(Injector);

  ngOnInit(): void {
    const question = this.question();
    const fields = this.read(contentOf(question));
    if (!fields) {
      this.host.abort();
      return;
    }
    // The record holds what was chosen, also for the page around it.
    this.fields.set(Object.assign(question, fields));
    this.fieldsRead(fields);
  }

  /** What to show; nothing when the HTML lacks something that the type needs. */
  protected abstract read(content: HTMLElement): Fields | undefined;

  /** Sees to it that the question becomes ready when all its fields are in the form. */
  protected fieldsRead(_fields: Fields): void {
    afterNextRender(() => this.host.ready(), { injector: this.injector });
  }

  /** For fields that stand in a text of the site: they are in the form once the text is on screen. */
  protected fieldsRendered(text: HTMLElement): void {
    prepareFields(text);
    this.host.ready();
  }
}
