/*
 * Hides a frame whose address needs the network while the app is offline, and puts a warning after
 * it. The class on the frame is the record of this state, so repeated checks neither add a second
 * warning nor subscribe twice. Each reconnection repeats the check until it answers false.
 */
import { CoreApp } from '@/singletons/companions';
import { isContentUrl } from '@/singletons/file-area';
import { Network, Translate, UIZone } from '@/singletons/platform';
import { isHttpURL, isLocalFileUrl } from '../url/kinds';
import { CoreFrameElement, addressOf, loadInFrame } from './frames';

/** The frame is hidden; the theme does it. */
const hiddenClass = 'core-iframe-offline-disabled';
const warningClass = 'core-iframe-offline-warning';

/**
 * Hides a frame that needs the network while there is none, and shows it again when the network is back.
 *
 * @returns Whether the frame is hidden.
 */
export function checkOnlineFrameInOffline(element: CoreFrameElement, isSubframe: boolean): boolean {
  const address = addressOf(element);
  // Addresses such as about:blank are not http, so their frames stay visible.
  const needsNetwork = isHttpURL(address) && !isLocalFileUrl(address) && !isContentUrl(address);
  const isHidden = element.classList.contains(hiddenClass);

  if (needsNetwork && !CoreApp.instance.isOnline()) {
    if (!isHidden) {
      hide(element, isSubframe);
    }
    return true;
  }
  if (isHidden) {
    show(element, isSubframe);
  }
  return false;
}

function hide(element: CoreFrameElement, isSubframe: boolean): void {
  element.classList.add(hiddenClass);
  if (isSubframe) {
    // The theme doesn't reach into frames.
    element.style.display = 'none';
  }
  element.after(makeWarning(element.ownerDocument));

  const reconnections = Network.instance.onConnect().subscribe(() => {
    UIZone.instance.run(() => {
      // While still offline the check gives true, and this subscription waits for the next
      // reconnection. Once online, the check itself shows the frame before it gives false.
      if (!checkOnlineFrameInOffline(element, isSubframe)) {
        reconnections.unsubscribe();
      }
    });
  });
}

function makeWarning(document: Document): HTMLElement {
  const warning = document.createElement('div');
  warning.className = warningClass;
  warning.setAttribute('text-center', '');
  warning.setAttribute('padding', '');
  warning.setAttribute('role', 'status');
  warning.textContent = Translate.instance.instant('core.networkerroriframemsg');
  return warning;
}

function show(element: CoreFrameElement, isSubframe: boolean): void {
  // Setting the same address again makes the frame load anew; without this it would keep whatever
  // it got while offline.
  loadInFrame(element, addressOf(element));
  element.parentElement?.querySelector(`div.${warningClass}`)?.remove();
  element.classList.remove(hiddenClass);
  if (isSubframe) {
    element.style.display = '';
  }
}
