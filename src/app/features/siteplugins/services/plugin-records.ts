import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreTextUtils } from '@/singletons/companions';

/** How a plugin of a site serves one registry of the app. */
export interface CoreSitePluginsHandlerRecord {
  /** The name of the registry. */
  delegate: string;
  /** Gives the content of its screen. */
  method?: string;
  /** Asked once before the handler is there. */
  init?: string;
  displaydata?: { title?: string; icon?: string; class?: string };
  priority?: number;
  type?: string;
  ptrenabled?: boolean | number;
  displayopeninbrowser?: boolean;
  displaydescription?: boolean;
  displayrefresh?: boolean;
  displayprefetch?: boolean;
  displaysize?: boolean;
  /** What a download asks for, each with its arguments: methods of the plugin, or functions of the site. */
  offlinefunctions?: Record<string, Record<string, unknown>>;
  restricttocurrentuser?: boolean;
  restricttoenrolledcourses?: boolean;
  styles?: { url?: string; version?: number };
}

export interface CoreSitePluginsPlugin {
  /** "mod_boat": what follows the first "_" is the type that it serves. */
  component: string;
  /** Its own name. */
  addon: string;
  handlers: Record<string, CoreSitePluginsHandlerRecord>;
  /** Its texts by language and key. */
  lang: Record<string, Record<string, string>>;
}

/** As the site sends it. */
export interface SitePluginRecord {
  component: string;
  addon: string;
  handlers?: string;
  lang?: string;
}

/** What a method of a plugin answers. */
export interface SitePluginReply {
  templates?: { id: string; html: string }[];
  javascript?: string;
  otherdata?: { name: string; value: string }[];
  files?: CoreWSFileRecord[];
  disabled?: boolean;
  restrict?: { users?: number[]; courses?: number[] };
}

export interface CoreSitePluginsContent {
  /** The template of the screen. */
  template: string;
  /** All templates by their ids. */
  templates: Record<string, string>;
  script: string;
  data: Record<string, unknown>;
  files: CoreWSFileRecord[];
  disabled: boolean;
  /** Whom it is for. A missing list leaves nobody out. */
  restrict: { users?: number[]; courses?: number[] };
}

export function toPlugin({ component, addon, handlers, lang }: SitePluginRecord): CoreSitePluginsPlugin {
  return { component, addon, handlers: recordsOf(handlers), lang: recordsOf(lang) };
}

export function toContent(reply: SitePluginReply): CoreSitePluginsContent {
  const { templates = [], javascript = '', otherdata = [], files = [], disabled = false, restrict = {} } = reply;
  return {
    template: templates[0]?.html ?? '',
    templates: Object.fromEntries(templates.map(({ id, html }) => [id, html])),
    script: javascript,
    data: Object.fromEntries(otherdata.map(({ name, value }) => [name, CoreTextUtils.instance.parseJSON(value)])),
    files,
    disabled,
    restrict,
  };
}

/** A record of records; whatever else the text holds is left out. */
function recordsOf<Value>(text: string | undefined): Record<string, Value> {
  const parsed = CoreTextUtils.instance.parseJSON<unknown>(text, undefined);
  const entries = isRecord(parsed) ? Object.entries(parsed).filter(([, value]) => isRecord(value)) : [];
  return Object.fromEntries(entries) as Record<string, Value>;
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
