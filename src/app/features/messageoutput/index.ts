export { AddonMessageOutputDelegate } from './services/message-output-delegate';
export type { AddonMessageOutputHandler, AddonMessageOutputHandlerData } from './services/message-output-delegate';
