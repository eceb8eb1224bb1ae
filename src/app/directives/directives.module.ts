import { NgModule } from '@angular/core';
import { CoreAutoFocusDirective } from './auto-focus';
import { CoreFabDirective } from './fab';
import { CoreFaIconDirective } from './fa-icon';
import { CoreLongPressDirective } from './long-press';
import { CoreSupressEventsDirective } from './supress-events';

const directives = [
  CoreAutoFocusDirective,
  CoreLongPressDirective,
  CoreSupressEventsDirective,
  CoreFabDirective,
  CoreFaIconDirective,
];

/** The directives of every screen's template. */
@NgModule({ imports: directives, exports: directives })
export class CoreDirectivesModule {}
