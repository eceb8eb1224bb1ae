import { NgModule } from '@angular/core';
import { CoreCreateLinksPipe } from './create-links';
import { CoreFormatDatePipe } from './format-date';
import { CoreNoTagsPipe } from './no-tags';
import { CoreSecondsToHMSPipe } from './seconds-to-hms';
import { CoreTimeAgoPipe } from './time-ago';

const pipes = [CoreCreateLinksPipe, CoreFormatDatePipe, CoreNoTagsPipe, CoreSecondsToHMSPipe, CoreTimeAgoPipe];

/** The pipes of every screen's template. */
@NgModule({ imports: pipes, exports: pipes })
export class CorePipesModule {}
