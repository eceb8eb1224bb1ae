import { Binding, Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';

/** The text in which an element stands. */
export interface CoreTextOfElement {
  siteId?: string;
  /** What the files in the text belong to. */
  component?: string;
  componentId?: string | number;
}

/** Shows a kind of element of site texts in its own way: a player in place of a frame, for example. */
export interface CoreTextElementHandler extends CoreDelegateHandler {
  /** Which elements, as a CSS selector. They are cleaned already. */
  selector: string;
  /** What takes their place. Asked for when a text has such an element. */
  getComponent(): Promise<Type<unknown>>;
  /** The inputs of the component, read from the element; nothing leaves the element as it is. */
  getInputs(element: HTMLElement, text: CoreTextOfElement): Record<string, unknown> | undefined;
}

/** A place in a text that waits for its component. */
export interface CoreTextElementToShow {
  place: HTMLElement;
  component: Type<unknown>;
  inputs: Record<string, unknown>;
  /** For outputs, and for inputs that change. */
  bindings?: readonly Binding[];
}

/** The registry of those who show elements of site texts in their own way. `core-format-text` asks it. */
@Injectable({ providedIn: 'root' })
export class CoreTextElementsDelegate extends CoreDelegate<CoreTextElementHandler> {
  constructor() {
    super('CoreTextElementsDelegate', true);
  }

  /** Puts an empty place where each such element was. Never fails: an element stays as it is when its handler does. */
  async takeOut(container: HTMLElement, text: CoreTextOfElement): Promise<CoreTextElementToShow[]> {
    const found = await Promise.all(
      [...this.enabledHandlers.values()].map((handler) => this.takeOutOf(container, handler, text)),
    );
    return found.flat();
  }

  private async takeOutOf(
    container: HTMLElement,
    handler: CoreTextElementHandler,
    text: CoreTextOfElement,
  ): Promise<CoreTextElementToShow[]> {
    const elements = Array.from(container.querySelectorAll<HTMLElement>(handler.selector));
    if (!elements.length) {
      return [];
    }
    try {
      const component = await handler.getComponent();
      return elements.flatMap((element) => {
        const inputs = handler.getInputs(element, text);
        if (!inputs) {
          return [];
        }
        const place = element.ownerDocument.createElement('div');
        element.replaceWith(place);
        return [{ place, component, inputs }];
      });
    } catch (error) {
      this.logger.error(`Handler '${handler.name}' could not show its elements`, error);
      return [];
    }
  }
}
