/** A button that formats the selected text. */
export interface CoreEditorCommand {
  readonly icon: string;
  /** For icons that need a number to be told apart. */
  readonly level?: number;
  /** The key of its name. */
  readonly title: string;
  /** The browser's editing command. */
  readonly command: string;
  /** Marks the formatted text. */
  readonly element?: string;
}

const UNORDERED = 'insertUnorderedList';
const ORDERED = 'insertOrderedList';

export const EDITOR_COMMANDS: readonly CoreEditorCommand[] = [
  { icon: 'fa-bold', title: 'core.editor.bold', command: 'bold', element: 'strong' },
  { icon: 'fa-italic', title: 'core.editor.italic', command: 'italic', element: 'em' },
  { icon: 'fa-underline', title: 'core.editor.underline', command: 'underline', element: 'u' },
  { icon: 'fa-strikethrough', title: 'core.editor.strike', command: 'strikethrough', element: 'strike' },
  { icon: 'fa-paragraph', title: 'core.editor.p', command: 'formatBlock', element: 'p' },
  { icon: 'fa-header', level: 3, title: 'core.editor.h3', command: 'formatBlock', element: 'h3' },
  { icon: 'fa-header', level: 4, title: 'core.editor.h4', command: 'formatBlock', element: 'h4' },
  { icon: 'fa-header', level: 5, title: 'core.editor.h5', command: 'formatBlock', element: 'h5' },
  { icon: 'fa-list-ul', title: 'core.editor.unorderedlist', command: UNORDERED, element: 'ul' },
  { icon: 'fa-list-ol', title: 'core.editor.orderedlist', command: ORDERED, element: 'ol' },
  { icon: 'fa-eraser', title: 'core.editor.clear', command: 'removeFormat' },
];

/** What the browser's commands and older texts write in place of these elements. */
const SAME_STYLE: Readonly<Record<string, string>> = {
  strong: 'strong, b',
  em: 'em, i',
  strike: 'strike, s, del',
};

/** These look bold or underlined by themselves. */
const STYLED_BY_ITSELF = 'h1, h2, h3, h4, h5, h6, th, a[href]';

/** Where the user writes in an editable area. Survives that the focus is elsewhere for a while. */
export class CoreEditorCaret {
  private range?: Range;

  constructor(private readonly area: HTMLElement) {}

  /** Whether the selection of the page lies in the area. */
  remember(): boolean {
    const selection = getSelection();
    if (!selection?.rangeCount || !this.area.contains(selection.getRangeAt(0).commonAncestorContainer)) {
      return false;
    }
    this.range = selection.getRangeAt(0).cloneRange();
    return true;
  }

  /** Gives the area the focus, with the same selection as before. */
  restore(): void {
    const { range } = this;
    const isThere = this.remember();
    this.area.focus({ preventScroll: true });
    if (isThere) {
      return;
    }
    const selection = getSelection();
    if (range && this.area.contains(range.commonAncestorContainer)) {
      selection?.removeAllRanges();
      selection?.addRange(range);
    } else if (this.area.textContent) {
      // Whoever comes to a text goes on with it.
      selection?.selectAllChildren(this.area);
      selection?.collapseToEnd();
    }
  }

  /** A tap on a picture gives browsers no place to write, or the beginning of all: meant is the one behind it. */
  goBehind(element: Element): void {
    const range = document.createRange();
    range.setStartAfter(element);
    this.area.focus({ preventScroll: true });
    getSelection()?.removeAllRanges();
    getSelection()?.addRange(range);
  }

  /** Formats the selected text. The area then tells of the change as if it was typed. */
  format({ command, element }: CoreEditorCommand): void {
    this.restore();
    const list = this.closest('ul, ol');
    if (command === 'formatBlock') {
      // The browser would put the whole list into the heading.
      if (list) {
        document.execCommand(list.localName === 'ul' ? UNORDERED : ORDERED);
      }
      document.execCommand(command, false, `<${element}>`);
    } else if (command === UNORDERED || command === ORDERED) {
      // Nor does a list belong into a paragraph.
      if (!list) {
        document.execCommand('formatBlock', false, '<div>');
      }
      document.execCommand(command);
      if (list && !this.closest('ul, ol')) {
        document.execCommand('formatBlock', false, '<p>');
      }
    } else {
      document.execCommand(command);
    }
  }

  /** Puts something in the place of the selected text. */
  insert(command: 'insertHTML' | 'insertText', value: string): void {
    this.restore();
    document.execCommand(command, false, value);
  }

  /** For each element of a command, whether the caret stands in text of that kind. */
  styles(): Record<string, boolean> {
    const element = this.element();
    const styles: Record<string, boolean> = {};
    for (const { command, element: name } of EDITOR_COMMANDS) {
      if (!name) {
        continue;
      }
      // Only the browser knows which style the next letter gets.
      const isNextStyle = ['strong', 'em', 'u', 'strike'].includes(name) && !element?.closest(STYLED_BY_ITSELF);
      styles[name] = isNextStyle ? document.queryCommandState(command) : !!this.closest(SAME_STYLE[name] ?? name);
    }
    return styles;
  }

  private closest(selector: string): Element | undefined {
    this.remember();
    const found = this.element()?.closest(selector);
    return found && found !== this.area && this.area.contains(found) ? found : undefined;
  }

  private element(): Element | undefined {
    if (!this.range) {
      return undefined;
    }
    const { startContainer, startOffset } = this.range;
    const node = startContainer.childNodes[startOffset] ?? startContainer;
    const element = node instanceof Element ? node : node.parentElement;
    return element && this.area.contains(element) ? element : undefined;
  }
}
