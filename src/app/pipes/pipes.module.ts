import { NgModule } from '@angular/core';
import { CoreCreateLinksPipe } from './create-links';
import { CoreFormatDatePipe } from './format-date';
import { CoreNoTagsPipe } from './no-tags';
import { CoreTimeAgoPipe } from './time-ago';

const pipes = [CoreCreateLinksPipe, CoreFormatDatePipe, CoreNoTagsPipe, CoreTimeAgoPipe];

/** The pipes of every screen's template. */
@NgModule({ imports: pipes, exports: pipes })
export class CorePipesModule {}
