/*
 * Gathers the directives in one module, so that a screen gets them all through a single import.
 */
import { NgModule } from '@angular/core';
import { CoreAutoFocusDirective } from './auto-focus';
import { CoreExternalContentDirective } from './external-content';
import { CoreFabDirective } from './fab';
import { CoreFaIconDirective } from './fa-icon';
import { CoreFormatTextDirective } from './format-text';
import { CoreLinkDirective } from './link';
import { CoreLongPressDirective } from './long-press';
import { CoreSupressEventsDirective } from './supress-events';

/**
 * One array serves both lists, since Angular lets a module export a standalone directive only if
 * it imports it too.
 */
const directives = [
  CoreAutoFocusDirective,
  CoreExternalContentDirective,
  CoreFormatTextDirective,
  CoreLinkDirective,
  CoreLongPressDirective,
  CoreSupressEventsDirective,
  CoreFabDirective,
  CoreFaIconDirective,
];

/** The directives of every screen's template. */
@NgModule({ imports: directives, exports: directives })
export class CoreDirectivesModule {}
