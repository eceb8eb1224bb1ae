/*
 * Renders the text and the items of a drag question and tells its parent once both are on screen,
 * so that dragging is set up on finished elements. Until the parent sets loaded, the content is
 * already in the page but marked as preparing, next to a loading sign. When failed is set, a
 * notice replaces the content; after a new try, both parts have to render again.
 */
import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreQuestionTextComponent } from '../../components/text/text';

/** A question with items to drag: its texts, how it is done, and nothing half finished. */
@Component({
  selector: 'core-question-drag-frame',
  imports: [CoreLoadFailureComponent, CoreLoadingComponent, CoreQuestionTextComponent, IonIcon, TranslatePipe],
  host: { class: 'core-question-drag-frame' },
  template: `
    @if (failed()) {
      <core-load-failure defaultMessage="core.errorloadingcontent" [error]="undefined" (tryAgain)="begin()" />
    } @else {
      @if (!loaded()) {
        <core-loading class="core-question-loading" />
      }
      <div [class.core-question-preparing]="!loaded()">
        @if (!readOnly()) {
          <p class="core-question-row core-info-card core-question-hint">
            <ion-icon name="information-circle" aria-hidden="true" />
            {{ 'core.question.howtodraganddrop' | translate }}
          </p>
        }
        <div #question class="core-question-row addon-qtype-{{ type() }}-container">
          <core-question-text [text]="text()" (afterRender)="partRendered('text', question)" />
          <core-question-text
            [text]="items()"
            [adaptImg]="false"
            [filter]="false"
            (afterRender)="partRendered('items', question)"
          />
        </div>
        <div class="drags"></div>
      </div>
    }
  `,
})
export class CoreQuestionDragFrameComponent {
  readonly type = input.required<string>();
  readonly text = input.required<string>();
  /** HTML with the items, and perhaps where they go. */
  readonly items = input.required<string>();
  readonly readOnly = input(false);
  readonly loaded = input(false);
  readonly failed = input(false);
  readonly tryAgain = output<void>();
  /** Both texts are on screen, in this element. */
  readonly rendered = output<HTMLElement>();

  /**
   * A set rather than a counter: the same part rendered twice must not pass for both.
   */
  private readonly renderedParts = new Set<string>();

  protected partRendered(part: 'text' | 'items', question: HTMLElement): void {
    this.renderedParts.add(part);
    // Either part may come first. Once both are in, another render of one emits again.
    if (this.renderedParts.size === 2) {
      this.rendered.emit(question);
    }
  }

  protected begin(): void {
    // Cleared before the parent is told, as its response brings the content back: with old entries
    // left, the first part to render would already count as both.
    this.renderedParts.clear();
    this.tryAgain.emit();
  }
}
