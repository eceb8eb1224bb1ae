export { CoreTagFeedComponent } from './components/feed/feed';
export { CoreTagListComponent } from './components/list/list';
export { parseFeed } from './services/feed';
export { CoreTag, CoreTagProvider } from './services/tag';
export type { CoreTagItem } from './services/tag';
