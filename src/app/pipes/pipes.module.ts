/*
 * Gathers standalone pipes so that a module or component gets them with one import.
 */
import { NgModule } from '@angular/core';
import { CoreCreateLinksPipe } from './create-links';
import { CoreDateDayOrTimePipe } from './date-day-or-time';
import { CoreDurationPipe } from './duration';
import { CoreFormatDatePipe } from './format-date';
import { CoreNoTagsPipe } from './no-tags';
import { CoreSecondsToHMSPipe } from './seconds-to-hms';
import { CoreTimeAgoPipe } from './time-ago';

/**
 * Serves as imports and exports alike; pipes not listed, such as `CorePlainNamePipe`, have to be
 * imported by themselves.
 */
const pipes = [
  CoreCreateLinksPipe,
  CoreDateDayOrTimePipe,
  CoreDurationPipe,
  CoreFormatDatePipe,
  CoreNoTagsPipe,
  CoreSecondsToHMSPipe,
  CoreTimeAgoPipe,
];

/** The pipes of every screen's template. */
@NgModule({ imports: pipes, exports: pipes })
export class CorePipesModule {}
