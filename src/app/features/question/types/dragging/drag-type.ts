import { Directive, signal } from '@angular/core';
import { CoreQuestionTypeComponent } from '../../components/question-type';

/** The common ground of the types with items to drag: they are set up once all their texts are on screen. */
@Directive()
export abstract class CoreQuestionDragTypeComponent<
  Fields extends { readOnly: boolean },
> extends CoreQuestionTypeComponent<Fields> {
  protected readonly loaded = signal(false);
  /** A picture couldn't be loaded. */
  protected readonly failed = signal(false);

  protected override fieldsRead(): void {
    // They are in the texts.
  }

  /** Says false when something of the site is missing for now. */
  protected abstract setUp(question: HTMLElement): Promise<boolean>;

  protected tryAgain(): void {
    this.failed.set(false);
  }

  protected async start(question: HTMLElement): Promise<void> {
    if (await this.setUp(question)) {
      this.loaded.set(true);
      this.host.ready();
    } else {
      this.failed.set(true);
    }
  }
}
