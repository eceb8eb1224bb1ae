export { CoreCommentsComponent } from './components/comments/comments';
export { CoreComments, CoreCommentsProvider } from './services/comments';
export type { CoreCommentsItem } from './services/comments-item';
