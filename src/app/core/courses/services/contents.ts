import { cleanTags } from '@/services/utils/text/html';
import { keepLanguage } from '@/services/utils/text/multilang';
import { Translate } from '@/singletons/platform';
import type { CoreCourseModuleCompletionRecord, CoreCourseModuleRecord, CoreCourseSectionRecord } from './records';

/** What the site's answer about a course's contents holds in another form than the records. */
export interface SiteSection extends Omit<CoreCourseSectionRecord, 'name' | 'modules' | 'hiddenbynumsections'> {
  name?: string;
  hiddenbynumsections?: number | boolean;
  modules?: SiteModule[];
}

interface SiteModule extends Omit<CoreCourseModuleRecord, 'completiondata'> {
  /** The type in the plural, in the language of the site. */
  modplural?: string;
  /** 0, 1 or 2: its completion isn't followed, is marked by hand, or follows from what the user does. */
  completion?: number;
  completiondata?: Partial<CoreCourseModuleCompletionRecord>;
}

/** The sections of a course as screens know them, with their names in the language of the reader. */
export function toSections(reply: readonly SiteSection[], language: string): CoreCourseSectionRecord[] {
  return reply.map((section) => {
    const modules = (section.modules ?? []).map((module) => toModule(module, section, language));
    const name = keepLanguage(section.name ?? '', language);
    return {
      ...section,
      name,
      formattedName: cleanTags(name, true),
      hiddenbynumsections: !!section.hiddenbynumsections,
      hasContent:
        !!section.summary || !!section.availabilityinfo || modules.some((module) => module.visibleoncoursepage !== 0),
      modules,
    };
  });
}

function toModule(module: SiteModule, section: SiteSection, language: string): CoreCourseModuleRecord {
  const { modplural, completion = 0, completiondata, ...record } = module;
  return {
    ...record,
    name: keepLanguage(module.name, language),
    modnametranslated: nameOfType(module.modname, modplural),
    isStealth: module.visibleoncoursepage === 0 || (module.visible !== 0 && section.visible === 0),
    completiondata: completiondata && {
      ...completiondata,
      tracking: completiondata.tracking ?? completion,
      state: completiondata.state ?? 0,
    },
  };
}

/** The type of a module, for people. */
export function nameOfType(modName: string, fallback = modName): string {
  const key = `core.mod_${modName}`;
  const name: string = Translate.instance.instant(key);
  return name === key ? fallback : name;
}
