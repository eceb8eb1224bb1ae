import { NgModule, inject } from '@angular/core';
import { CoreCronDelegate } from '@/services/cron';
import { outboxJob } from '@/services/sync/job';

/** Ratings of posts and entries. Activities show them; here those are sent that were given without a network. */
@NgModule({})
export class CoreRatingModule {
  constructor() {
    inject(CoreCronDelegate).register(
      outboxJob('CoreRating', async () => (await import('./services/rating-sync')).CoreRatingSync.instance),
    );
  }
}
