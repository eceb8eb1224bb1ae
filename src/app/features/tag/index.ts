export { CoreTagListComponent } from './components/list/list';
export { CoreTag, CoreTagProvider } from './services/tag';
export type { CoreTagItem } from './services/tag';
export { CoreTagAreaDelegate, feedTagArea } from './services/tag-area-delegate';
export type { CoreTagAreaHandler } from './services/tag-area-delegate';
