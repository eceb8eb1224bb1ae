import { DeviceClipboard } from '@/device/clipboard';

/** The clipboard of a browser. */
export class ClipboardMock extends DeviceClipboard {
  /** For browsers that only copy what is selected on the page. */
  protected readonly copyTextarea = document.createElement('textarea');

  constructor() {
    super();
    this.copyTextarea.className = 'core-browser-copy-area';
    this.copyTextarea.setAttribute('aria-hidden', 'true');
    this.copyTextarea.tabIndex = -1;
    this.copyTextarea.readOnly = true;
    // Out of sight, but not hidden: what isn't rendered can't be selected.
    Object.assign(this.copyTextarea.style, { position: 'fixed', top: '0', left: '-9999px', opacity: '0' });
    document.body.append(this.copyTextarea);
  }

  /** Character references in the text, such as "&amp;", are copied as the characters they name. */
  async copy(text: string): Promise<void> {
    const plain = decodeCharacterReferences(text);
    try {
      await navigator.clipboard.writeText(plain);
    } catch {
      this.copySelected(plain);
    }
  }

  async paste(): Promise<string> {
    try {
      return await navigator.clipboard.readText();
    } catch {
      throw undefined;
    }
  }

  private copySelected(text: string): void {
    const focused = document.activeElement;
    this.copyTextarea.value = text;
    this.copyTextarea.select();
    const copied = document.execCommand('copy');
    this.copyTextarea.value = '';
    if (focused instanceof HTMLElement) {
      focused.focus();
    }
    if (!copied) {
      throw undefined;
    }
  }
}

function decodeCharacterReferences(text: string): string {
  // A text area of an inert document: its content is never markup, whatever the text holds.
  const area = document.implementation.createHTMLDocument().createElement('textarea');
  // Only whole ones: in the address "?id=1&section=2" a browser would find "§".
  return text.replace(/&#?\w+;/g, (reference) => {
    area.innerHTML = reference;
    return area.value;
  });
}
