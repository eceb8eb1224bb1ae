/*
 * Maps names to functions that import the component of an example. As the values are functions and
 * not promises, nothing is loaded until the page calls the one it needs. The keys are matched
 * exactly and are part of the address, so renaming one breaks the links to it. The type accepts
 * any string as a key, so the compiler doesn't notice a name that isn't here.
 */
import type { Type } from '@angular/core';

/**
 * What the gallery shows, by the name in its address. To add something: write a component that shows all its states,
 * each in an `app-gallery-state`, and name it here.
 */
export const EXAMPLES: Readonly<Record<string, () => Promise<Type<unknown>>>> = {
  // The path is written out in each entry because the bundler has to read it to give the file a
  // chunk of its own. The import yields the module, and the outlet of the page needs the class, so
  // then() picks it out.
  theme: () => import('./examples/theme').then((m) => m.ThemeExample),
  // Calling an entry again doesn't run its file twice, since the browser keeps a module that it
  // has loaded.
  buttons: () => import('./examples/buttons').then((m) => m.ButtonsExample),
  'facts-actions': () => import('./examples/facts-actions').then((m) => m.FactsActionsExample),
  notices: () => import('./examples/notices').then((m) => m.NoticesExample),
  dialogs: () => import('./examples/dialogs').then((m) => m.DialogsExample),
  icons: () => import('./examples/icons').then((m) => m.IconsExample),
  loading: () => import('./examples/loading').then((m) => m.LoadingExample),
  'empty-box': () => import('./examples/empty-box').then((m) => m.EmptyBoxExample),
  forms: () => import('./examples/forms').then((m) => m.FormsExample),
  editor: () => import('./examples/editor').then((m) => m.EditorExample),
  'download-refresh': () => import('./examples/download-refresh').then((m) => m.DownloadRefreshExample),
  frames: () => import('./examples/frames').then((m) => m.FramesExample),
  'infinite-loading': () => import('./examples/infinite-loading').then((m) => m.InfiniteLoadingExample),
  numbers: () => import('./examples/numbers').then((m) => m.NumbersExample),
  capture: () => import('./examples/capture').then((m) => m.CaptureExample),
  'search-box': () => import('./examples/search-box').then((m) => m.SearchBoxExample),
  files: () => import('./examples/files').then((m) => m.FilesExample),
  tabs: () => import('./examples/tabs').then((m) => m.TabsExample),
  'dynamic-component': () => import('./examples/dynamic-component').then((m) => m.DynamicComponentExample),
  'site-text': () => import('./examples/site-text').then((m) => m.SiteTextExample),
  people: () => import('./examples/people').then((m) => m.PeopleExample),
  conversation: () => import('./examples/conversation').then((m) => m.ConversationExample),
  'ratings-tags': () => import('./examples/ratings-tags').then((m) => m.RatingsTagsExample),
  questions: () => import('./examples/questions').then((m) => m.QuestionsExample),
  'activity-parts': () => import('./examples/activity-parts').then((m) => m.ActivityPartsExample),
};
