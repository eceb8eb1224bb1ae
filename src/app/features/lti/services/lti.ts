import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import { CoreActivityRecord, CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { openTab } from '@/singletons/open-tab';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';

export interface AddonModLtiRecord extends CoreActivityRecord {
  /** Whether the description stands above the button. */
  showdescriptionlaunch?: boolean | number;
}

/** Good for one launch. */
export interface AddonModLtiLaunch {
  endpoint: string;
  parameters: { name: string; value: string }[];
}

/** Activities on other servers, which the site vouches for the user to. */
@Injectable({ providedIn: 'root' })
export class AddonModLtiProvider {
  private readonly tools = new CoreActivityRecords<AddonModLtiRecord>('mod_lti_get_ltis_by_courses', 'ltis');

  getLti(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModLtiRecord> {
    return this.tools.get(courseId, cmId, options);
  }

  async getLaunch(id: number): Promise<AddonModLtiLaunch> {
    const site = await CoreSites.instance.getSite();
    return site.write<AddonModLtiLaunch>('mod_lti_get_tool_launch_data', { toolid: id }, { changesNothing: true });
  }

  /** Opens the tool in a window of its own. Call it within a tap, or the browser allows no window. */
  async launch(id: number): Promise<void> {
    const launching = this.getLaunch(id);
    // Opened at once, since the site may take longer to answer than a tap counts.
    const target = openTab('', '_blank');
    if (!target) {
      launching.catch(() => undefined);
      throw translatedError('addon.mod_lti.windowblocked');
    }
    target.document.body.textContent = Translate.instance.instant('core.loading');
    try {
      const { endpoint, parameters } = await launching;
      if (!CoreUrlUtils.instance.isHttpURL(endpoint)) {
        throw translatedError('addon.mod_lti.errorinvalidlaunchurl');
      }
      // The tool must not lead the app away.
      target.opener = null;
      const form = target.document.createElement('form');
      form.method = 'post';
      form.action = endpoint;
      for (const { name, value } of parameters) {
        form.append(Object.assign(target.document.createElement('input'), { type: 'hidden', name, value }));
      }
      target.document.body.append(form);
      // A parameter may be named "submit".
      HTMLFormElement.prototype.submit.call(form);
    } catch (error) {
      target.close();
      throw error;
    }
  }
}

export class AddonModLti extends makeSingleton(AddonModLtiProvider) {}
