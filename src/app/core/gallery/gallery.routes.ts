import { Routes } from '@angular/router';
import { GalleryPage } from './gallery';
import { GalleryExamplePage } from './example';

/** Only development builds have these routes. */
export const GALLERY_ROUTES: Routes = [
  { path: '', component: GalleryPage },
  { path: ':name', component: GalleryExamplePage },
];
