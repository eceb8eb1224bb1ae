import { Injectable, Signal, signal } from '@angular/core';

/** Where a question stands, for its texts and files. */
export interface CoreQuestionPlace {
  component?: string;
  componentId?: string | number;
  contextLevel?: string;
  contextInstanceId?: number;
  courseId?: number;
}

/** What the parts of a question tell the question. Each question has its own. */
@Injectable()
export class CoreQuestionHost {
  /**
   * `ready`: every field of the type is in the form. Before that, an answer of the form would lack some, and the site
   * would take them for empty. `failed`: the question can't be shown.
   */
  readonly state = signal<'loading' | 'ready' | 'failed'>('loading');

  place: Signal<CoreQuestionPlace> = signal({});

  ready(): void {
    this.state.update((state) => (state === 'failed' ? state : 'ready'));
  }

  abort(): void {
    this.state.set('failed');
  }
}
