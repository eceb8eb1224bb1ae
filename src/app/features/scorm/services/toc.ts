import { AddonModScormScoData, AddonModScormTrack, AddonModScormUserData } from '../run-time/contract';
import { arePrerequisitesMet } from './prerequisites';
import type { AddonModScormSco } from './records';

/** How the state of a SCO is shown. */
export interface AddonModScormStatusIcon {
  icon: string;
  /** The key of a text. */
  description: string;
}

/** An entry of a table of contents. */
export interface AddonModScormTocEntry {
  id: number;
  identifier: string;
  /** HTML. */
  title: string;
  /** "sco", "asset", or nothing for what only heads others. */
  scormtype: string;
  /** How deep it stands. */
  level: number;
  isvisible: boolean;
  /** Its prerequisites are met. */
  prereq: boolean;
  /** Its page inside the package; empty when it has none. */
  launch: string;
  /** What the page gets with its address. */
  parameters: string;
  status: string;
  score_raw: string | number;
  image: AddonModScormStatusIcon;
}

export interface AddonModScormTocNode extends AddonModScormTocEntry {
  children: AddonModScormTocNode[];
}

const FINISHED = ['completed', 'passed', 'failed'];

const ICONS: Readonly<Record<string, AddonModScormStatusIcon>> = {
  asset: { icon: 'document', description: 'addon.mod_scorm.asset' },
  assetlaunched: { icon: 'document', description: 'addon.mod_scorm.assetlaunched' },
  browsed: { icon: 'eye', description: 'addon.mod_scorm.browsed' },
  completed: { icon: 'checkmark-circle-outline', description: 'addon.mod_scorm.completed' },
  failed: { icon: 'close-circle', description: 'addon.mod_scorm.failed' },
  incomplete: { icon: 'contrast', description: 'addon.mod_scorm.incomplete' },
  notattempted: { icon: 'ellipse-outline', description: 'addon.mod_scorm.notattempted' },
  passed: { icon: 'checkmark-circle', description: 'addon.mod_scorm.passed' },
  suspended: { icon: 'pause-circle', description: 'addon.mod_scorm.suspended' },
};

export function getScoStatusIcon(
  { scormtype, status }: Pick<AddonModScormTocEntry, 'scormtype' | 'status'>,
  exit = '',
) {
  if (scormtype === 'asset') {
    return status ? ICONS['assetlaunched'] : ICONS['asset'];
  }
  const name = status === 'incomplete' && exit === 'suspend' ? 'suspended' : status.replace(' ', '');
  return Object.hasOwn(ICONS, name) ? ICONS[name] : ICONS['notattempted'];
}

/** The contents of one organization of a package, with what the learner has done there. */
export function makeToc(
  scoes: readonly AddonModScormSco[],
  userData: AddonModScormUserData,
  organization = scoes.find(({ launch }) => launch)?.organization,
): AddonModScormTocNode[] {
  const valueOf = (id: number, name: string): string => String(userData[id]?.userdata[name] ?? '');
  const statusOf = (id: number): string => valueOf(id, 'cmi.core.lesson_status') || valueOf(id, 'status');
  const own = scoes.filter((sco) => sco.organization === organization);
  const statuses = new Map(own.map(({ id, identifier }) => [identifier, statusOf(id)]));

  const entriesBelow = (parent: string | undefined, level: number): AddonModScormTocNode[] =>
    own
      .filter((sco) => sco.parent === parent)
      .map(({ id, identifier, title, scormtype, launch, extradata = [] }) => {
        const extra = new Map(extradata.map(({ element, value }) => [element, value]));
        const status = statusOf(id);
        return {
          id,
          identifier,
          title,
          scormtype,
          level,
          launch,
          status,
          isvisible: extra.get('isvisible') !== 'false',
          prereq: arePrerequisitesMet(extra.get('prerequisites') ?? '', (name) => statuses.get(name)),
          parameters: extra.get('parameters') ?? '',
          score_raw: valueOf(id, 'cmi.core.score.raw') || valueOf(id, 'score_raw'),
          image: getScoStatusIcon({ scormtype, status }, valueOf(id, 'cmi.core.exit')),
          children: entriesBelow(identifier, level + 1),
        };
      });
  return entriesBelow(organization, 0);
}

/** In display order. */
export function flattenToc(nodes: readonly AddonModScormTocNode[]): AddonModScormTocEntry[] {
  return nodes.flatMap(({ children, ...entry }) => [entry, ...flattenToc(children)]);
}

export function canLaunch({ isvisible, prereq, launch }: AddonModScormTocEntry): boolean {
  return isvisible && prereq && !!launch;
}

/** The entries of all organizations of a package. */
export function listEntries(
  scoes: readonly AddonModScormSco[],
  userData: AddonModScormUserData,
): AddonModScormTocEntry[] {
  const organizations = new Set(scoes.map(({ organization }) => organization).filter(Boolean));
  return [...organizations].flatMap((one) => flattenToc(makeToc(scoes, userData, one)));
}

/** Whether something that can be played isn't finished, in any organization. */
export function isIncomplete(scoes: readonly AddonModScormSco[], userData: AddonModScormUserData): boolean {
  return listEntries(scoes, userData).some((entry) => entry.isvisible && entry.launch && !isFinished(entry.status));
}

export function isFinished(status: string | number | undefined): boolean {
  return FINISHED.includes(String(status));
}

/** Applies what a SCO has stored, as the site does: from then on the SCO starts with it. */
export function applyTracks(data: AddonModScormScoData | undefined, tracks: readonly AddonModScormTrack[]) {
  const userdata = { ...data?.userdata };
  const defaultdata = { ...data?.defaultdata };
  for (const { element, value } of tracks) {
    userdata[element] = value;
    if (Object.hasOwn(defaultdata, element)) {
      defaultdata[element] = value;
    }
  }
  const isSuspended = userdata['cmi.core.exit'] === 'suspend';
  defaultdata['cmi.core.entry'] = isSuspended ? 'resume' : userdata['cmi.core.lesson_status'] ? '' : 'ab-initio';
  return { userdata, defaultdata };
}

/** The values that stay when a new attempt begins. */
const LASTING = /^cmi\.(core\.student_|launch_data|student_data\.|student_preference\.)/;

/** With what the SCOs of a new attempt start, made from those of an earlier one. */
export function makeFreshData(userData: AddonModScormUserData): AddonModScormUserData {
  const fresh = Object.entries(userData).map(([id, { defaultdata }]) => {
    const values = Object.keys(defaultdata).map((name) => [name, LASTING.test(name) ? defaultdata[name] : '']);
    const start = { 'cmi.core.total_time': '00:00:00', 'cmi.core.entry': 'ab-initio' };
    return [id, { userdata: {}, defaultdata: { ...Object.fromEntries(values), ...start } }];
  });
  return Object.fromEntries(fresh);
}
