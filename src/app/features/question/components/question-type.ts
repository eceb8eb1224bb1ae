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
    Object.assign(question, fields);
    this.fields.set(fields);
    if (!this.hasFieldsInText(fields)) {
      afterNextRender(() => this.host.ready(), { injector: this.injector });
    }
  }

  /** What to show; nothing when the HTML lacks something that the type needs. */
  protected abstract read(content: HTMLElement): Fields | undefined;

  /** Whether fields of the answer stand in a text of the site. It is on screen only when `textRendered` was called. */
  protected hasFieldsInText(_fields: Fields): boolean {
    return false;
  }

  protected textRendered(text: HTMLElement): void {
    const fields = this.fields();
    if (fields && this.hasFieldsInText(fields)) {
      prepareFields(text);
      this.host.ready();
    }
  }
}
