import { CoreTextUtils } from '@/singletons/companions';
import type { AddonCompetencyCompetency } from './competency-records';

/** The title of a page about a competency, as HTML. */
export function titleOf(competency?: AddonCompetencyCompetency): string | undefined {
  const { escapeHTML } = CoreTextUtils.instance;
  return competency && `${escapeHTML(competency.shortname)} <small>${escapeHTML(competency.idnumber)}</small>`;
}
