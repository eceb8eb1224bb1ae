import type { Type } from '@angular/core';
import { showOnce } from './hold-input';
import { ModalController, PopoverController, Translate } from './platform';

/** What lower rooms open by name, with the inputs of each. */
export interface CoreOverlayInputs {
  /** Shows a text with its files. */
  text: {
    title: string;
    content: string;
    component?: string;
    componentId?: string | number;
    files?: unknown[];
    filter?: boolean;
    contextLevel?: string;
    instanceId?: number;
    courseId?: number;
    displayCopyButton?: boolean;
  };
  /** Shows an image that can be zoomed. */
  image: { title?: string; image: string; component?: string; componentId?: string | number };
  /** Asks for a text of several lines. */
  textarea: { title: string; message: string; placeholder?: string; buttons: (string | CorePromptButton)[] };
  /** Scans a QR code; closes with its text. */
  qrScanner: { title?: string };
  /** A small popover with the text of a tooltip. */
  tooltip: { content: string; html: boolean };
}

export interface CorePromptButton {
  text: string;
  role?: string;
  cssClass?: string;
  /** Gets the typed text; `false` keeps the prompt open. */
  handler?: (value: string) => unknown;
}

type OverlayName = keyof CoreOverlayInputs;

/** Screens and popovers over the page. Their components lie in a higher room, which registers them here. */
export class CoreOverlays {
  private static readonly components = new Map<OverlayName, () => Promise<Type<unknown>>>();

  /** The component is loaded when it is opened first. */
  static register(name: OverlayName, load: () => Promise<Type<unknown>>): void {
    this.components.set(name, load);
  }

  /** Resolves with the presented modal; what it closes with comes from its `onWillDismiss()`. */
  static async openModal<Name extends OverlayName>(
    name: Name,
    inputs: CoreOverlayInputs[Name],
    cssClass?: string,
  ): Promise<HTMLIonModalElement> {
    return showOnce(async () =>
      ModalController.instance.create({
        component: await this.load(name),
        componentProps: present(inputs),
        cssClass,
        htmlAttributes: { 'aria-label': nameOf(name, inputs) },
      }),
    );
  }

  /** Opens a popover at the place of the event. */
  static async openPopover<Name extends OverlayName>(
    name: Name,
    inputs: CoreOverlayInputs[Name],
    event: Event,
  ): Promise<HTMLIonPopoverElement> {
    return showOnce(async () =>
      PopoverController.instance.create({
        component: await this.load(name),
        componentProps: present(inputs),
        event,
      }),
    );
  }

  private static load(name: OverlayName): Promise<Type<unknown>> {
    const load = this.components.get(name);
    if (!load) {
      throw new Error(`Nothing is registered as "${name}"`);
    }
    return load();
  }
}

/** What a screen reader says when the modal opens. */
function nameOf(overlay: OverlayName, inputs: CoreOverlayInputs[OverlayName]): string {
  const title = 'title' in inputs ? inputs.title : undefined;
  return title || Translate.instance.instant(overlay === 'qrScanner' ? 'core.scanqr' : 'core.imageviewer');
}

/** An absent value must not replace the default of an input. */
function present(inputs: object): Record<string, unknown> {
  return Object.fromEntries(Object.entries(inputs).filter(([, value]) => value !== undefined));
}
