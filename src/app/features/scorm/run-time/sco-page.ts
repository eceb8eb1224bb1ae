// The script of the page around a package. It stands alone: tools/scorm-page.mjs builds it.
import { playSco } from './play-sco';

/** What the player page of the packages' host offers. */
interface PlayerWindow extends Window {
  connectToApp(): MessagePort;
}

playSco((parent as PlayerWindow).connectToApp());
