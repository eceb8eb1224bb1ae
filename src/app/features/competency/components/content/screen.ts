import { Directive, OnInit } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';

/** What all screens about competencies do: they read, and read again. `addon-competency-content` shows it. */
@Directive()
export abstract class AddonCompetencyScreen<Contents> implements OnInit {
  readonly screenData = new CoreScreenData((options) => this.read(options), 'addon.competency.errorload');
  /** Missing until it could be had. */
  readonly contents = this.screenData.data;

  protected abstract read(options: CoreReadOptions): Promise<Contents>;

  ngOnInit(): void {
    void this.screenData.open();
  }

  async refresh({ target }: RefresherCustomEvent): Promise<void> {
    await this.screenData.refresh(target);
  }
}
