/*
 * Describes a set of plugins as plain data: which part of the client each handler plugs into,
 * which method belongs to it, and the words it shows in English and German. Nothing is computed
 * beyond a few shared pieces, and placeholders such as "{styles}" and "{icon}" stay in the records
 * as literal text. The handlers point to their words by key, so a handler's title and its plugin's
 * lang have to change together.
 */
import type { SchoolFile } from './courses.ts';
import { textFile } from './samples.ts';

/** How a plugin shows itself in the client: what stands in the record of its handler. */
export interface PluginHandler {
  readonly delegate: string;
  /**
   * Optional in the type, though all handlers below set it. It is unique only together with the
   * component: four plugins call theirs "field".
   */
  readonly method?: string;
  readonly init?: string;
  /**
   * The title is a key into lang and not the text itself: "crew" leads to "Crew" in English and
   * "Mannschaft" in German.
   */
  readonly displaydata?: { readonly title?: string; readonly icon?: string; readonly class?: string };
  readonly priority?: number;
  readonly type?: 'communication' | 'newpage' | 'action';
  readonly ptrenabled?: boolean;
  readonly displaysize?: boolean;
  readonly displaydescription?: boolean;
  /**
   * Keyed by method name: the booking handler lists its own method, with an empty object as the
   * value.
   */
  readonly offlinefunctions?: Readonly<Record<string, object>>;
  readonly restricttocurrentuser?: boolean;
  readonly restricttoenrolledcourses?: boolean;
  readonly styles?: { readonly url: string; readonly version: number };
}

/**
 * In mod_boat the part after the "_" is "boat", the same type that the summer course gives to its
 * activity "Book a boat". Renaming one without the other parts them.
 */
export interface SitePlugin {
  /** What follows the first "_" is the type that it serves. */
  readonly component: string;
  readonly handlers: Readonly<Record<string, PluginHandler>>;
  /**
   * Language code first, then key, then text. Plugins whose handlers have no title leave it out,
   * as qtype_boat does.
   */
  readonly lang?: Readonly<Record<string, Readonly<Record<string, string>>>>;
}

/**
 * The selector matches the class that the fleet handler sets in its displaydata; the other
 * handlers use different classes.
 */
export const PLUGIN_STYLES: SchoolFile = textFile('boat.css', '.addon-boat { border-left: 4px solid #0a5c55 }\n');
/** "{styles}" stands for the address of the styles. */
const styles = { url: '{styles}', version: 3 };

/**
 * Named so that the shorthand { title } in a handler yields the key "pluginname", which names()
 * fills in for both languages.
 */
const title = 'pluginname';
/**
 * For plugins that need no other words. local_boat writes its lang out because its crew and
 * licence titles need keys of their own.
 */
const names = (en: string, de: string) => ({ en: { pluginname: en }, de: { pluginname: de } });

/** One plugin of each kind, all about the boats of the school. */
export const SITE_PLUGINS: readonly SitePlugin[] = [
  {
    component: 'local_boat',
    handlers: {
      fleet: {
        delegate: 'CoreMainMenuDelegate',
        method: 'fleet',
        displaydata: { title, icon: 'boat', class: 'addon-boat' },
        priority: 450,
        styles,
      },
      crew: {
        delegate: 'CoreCourseOptionsDelegate',
        method: 'crew',
        init: 'crewcourses',
        displaydata: { title: 'crew', class: 'addon-boat-crew' },
        priority: 50,
      },
      licence: {
        delegate: 'CoreUserDelegate',
        method: 'licence',
        displaydata: { title: 'licence', icon: 'ribbon', class: 'addon-boat-licence' },
        type: 'newpage',
        ptrenabled: false,
        restricttoenrolledcourses: true,
      },
    },
    lang: {
      en: { pluginname: 'Boats', crew: 'Crew', licence: 'Boat licence' },
      de: { pluginname: 'Boote', crew: 'Mannschaft', licence: 'Bootsführerschein' },
    },
  },
  {
    component: 'mod_boat',
    handlers: {
      booking: {
        delegate: 'CoreCourseModuleDelegate',
        method: 'booking',
        displaydata: { icon: '{icon}', class: 'addon-mod-boat' },
        displaysize: false,
        offlinefunctions: { booking: {} },
        styles,
      },
    },
    lang: names('Boat booking', 'Bootsverleih'),
  },
  {
    component: 'block_boat',
    handlers: {
      block: { delegate: 'CoreBlockDelegate', method: 'today', displaydata: { title, class: 'block-boat' } },
    },
    lang: names('On the water today', 'Heute auf dem Wasser'),
  },
  {
    component: 'format_boat',
    handlers: { format: { delegate: 'CoreCourseFormatDelegate', method: 'course', displaydata: { title } } },
    lang: names('Logbook format', 'Logbuch'),
  },
  {
    component: 'profilefield_boat',
    handlers: { field: { delegate: 'CoreUserProfileFieldDelegate', method: 'field' } },
    lang: names('Favourite boat', 'Lieblingsboot'),
  },
  {
    component: 'qtype_boat',
    handlers: { question: { delegate: 'CoreQuestionDelegate', method: 'question' } },
  },
  {
    component: 'qbehaviour_boat',
    handlers: { behaviour: { delegate: 'CoreQuestionBehaviourDelegate', method: 'behaviour' } },
  },
  {
    component: 'quizaccess_boat',
    handlers: { rule: { delegate: 'AddonModQuizAccessRuleDelegate', method: 'rule' } },
  },
  {
    component: 'assignsubmission_boat',
    handlers: { submission: { delegate: 'AddonModAssignSubmissionDelegate', method: 'field' } },
    lang: names('Boat used', 'Benutztes Boot'),
  },
  {
    component: 'assignfeedback_boat',
    handlers: { feedback: { delegate: 'AddonModAssignFeedbackDelegate', method: 'field' } },
    lang: names('Steering', 'Steuern'),
  },
  {
    component: 'workshopform_boat',
    handlers: { strategy: { delegate: 'AddonModWorkshopAssessmentStrategyDelegate', method: 'field' } },
    lang: names('Captain’s choice', 'Wahl des Kapitäns'),
  },
];
