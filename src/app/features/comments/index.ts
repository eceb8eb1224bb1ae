export { CoreCommentsComponent } from './components/comments/comments';
export { CoreComments, CoreCommentsProvider } from './services/comments';
