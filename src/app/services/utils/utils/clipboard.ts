import { CoreDomUtils } from '@/singletons/companions';
import { Clipboard } from '@/singletons/platform';

/** Copies the text, and tells the user when that worked. */
export async function copyToClipboard(text: string): Promise<void> {
  try {
    await Clipboard.instance.copy(text);
  } catch {
    if (!copyFromPage(text)) {
      return;
    }
  }
  await CoreDomUtils.instance.showToast('core.copiedtoclipboard', true);
}

/** For web views that keep the clipboard from their pages, but let them copy what is selected. */
function copyFromPage(text: string): boolean {
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true;
  area.style.cssText = 'position: fixed; opacity: 0';
  document.body.append(area);
  try {
    area.select();
    return document.execCommand('copy');
  } finally {
    area.remove();
  }
}
