export { CoreTagListComponent } from './components/list/list';
export { CoreTag, CoreTagProvider } from './services/tag';
export type { CoreTagItem } from './services/tag';
