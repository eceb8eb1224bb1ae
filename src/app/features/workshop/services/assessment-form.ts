import { plainToHtml } from '@/services/utils/text/format';
import { htmlToText } from '@/services/utils/text/html';
import { escapeHTML } from '@/singletons/escape';
import { Translate } from '@/singletons/platform';
import type {
  AddonModWorkshopAnswer,
  AddonModWorkshopDimension,
  AddonModWorkshopForm,
  AddonModWorkshopGradeChoice,
} from './workshop-records';
import type { WSForm, WSPair } from './workshop-ws';

// The form with which submissions are assessed. Sites have a flat list of fields, with numbers in their names.

type Parts = Record<string, string>;

/** These have choices, whose values are numbers. */
const NUMBERS = ['grade', 'chosenlevelid'];

export function readAssessmentForm(strategy: string, { fields, dimenssionscount, dimensionsinfo }: WSForm) {
  const dimensions = gather(fields).map(({ own, levels }, index): AddonModWorkshopDimension => {
    const { dimensionid = '', description = '', ...others } = own;
    const scale = dimensionsinfo?.find(({ id }) => id === Number(dimensionid))?.scale;
    return {
      ...others,
      dimensionid,
      description,
      dimtitle: titleOf(strategy, index + 1),
      ...(strategy === 'accumulative' && own['grade'] && { grades: choicesOf(Number(own['grade']), scale) }),
      ...(strategy === 'rubric' && {
        fields: levels.map(({ levelid, definition = '' }) => ({ levelid: Number(levelid), definition })),
      }),
    };
  });
  return { fields: dimensions, dimenssionscount } satisfies AddonModWorkshopForm;
}

function titleOf(strategy: string, $a: number): string {
  const key = `addon.mod_workshop_assessment_${strategy}.dimensionnumber`;
  const title: string = Translate.instance.instant(key, { $a });
  // That of a plugin may have no name of its own.
  return title === key ? Translate.instance.instant('addon.mod_workshop.dimensionnumber', { $a }) : title;
}

/** @param most Points, or below 0 for the words of a scale. */
function choicesOf(most: number, scale = ''): AddonModWorkshopGradeChoice[] {
  return most < 0
    ? scale.split(',').map((word, index) => ({ value: index + 1, label: word.trim() }))
    : Array.from({ length: most + 1 }, (_, index) => ({ value: most - index, label: String(most - index) }));
}

/** What was answered before, by question. */
export function readAnswers({
  current,
  dimenssionscount,
}: Pick<WSForm, 'current' | 'dimenssionscount'>): AddonModWorkshopAnswer[] {
  const known = gather(current);
  return Array.from({ length: dimenssionscount }, (_, index) => {
    const { gradeid: _gradeId, dimensionid: _dimensionId, ...parts } = known[index]?.own ?? {};
    return Object.fromEntries(
      Object.entries(parts).map(([name, value]) => [name, NUMBERS.includes(name) && value ? Number(value) : value]),
    );
  });
}

/** The answers under the site's names. */
export function writeAnswers(answers: readonly AddonModWorkshopAnswer[]): Record<string, string> {
  const fields = answers.flatMap((answer, index) =>
    Object.entries(answer).map(([name, value]) => [`${name}__idx_${index}`, String(value ?? '')]),
  );
  return Object.fromEntries(fields);
}

/** The answers in words, as HTML: for the reviewer to read when the site doesn't take them. */
export function describeAnswers(
  { fields }: AddonModWorkshopForm,
  answers: readonly AddonModWorkshopAnswer[],
): string[] {
  return answers.flatMap(({ grade, chosenlevelid, peercomment = '' }, index) => {
    const { dimtitle = '', grades, grade0, grade1, fields: levels } = fields[index] ?? {};
    const chosen =
      levels?.find(({ levelid }) => levelid === chosenlevelid)?.definition ??
      (grade1 === undefined
        ? escapeHTML(grades?.find(({ value }) => value === grade)?.label ?? '')
        : ({ [-1]: grade0, 1: grade1 }[grade ?? 0] ?? ''));
    return chosen || peercomment ? [`<p>${escapeHTML(dimtitle)}</p>${chosen}`, peercomment].filter(Boolean) : [];
  });
}

/** What stands around the answers when they are sent. The site counts answers that it has by numbers of its own. */
export function frameAnswers({ fields, current, dimenssionscount }: WSForm): Record<string, string> {
  const [questions, known] = [gather(fields), gather(current)];
  const frame: Record<string, string> = { nodims: String(dimenssionscount) };
  for (let index = 0; index < dimenssionscount; index++) {
    frame[`dimensionid__idx_${index}`] = questions[index]?.own['dimensionid'] ?? '';
    frame[`gradeid__idx_${index}`] = known[index]?.own['gradeid'] || '0';
  }
  return frame;
}

/** "grade__idx_2" is the grade of the third question, "levelid__idx_2__idy_1" its second level. */
function gather(pairs: readonly WSPair[]): { own: Parts; levels: Parts[] }[] {
  const dimensions: { own: Parts; levels: Parts[] }[] = [];
  for (const { name, value } of pairs) {
    const [, part, place, level] = /^(.+?)__idx_(\d{1,3})(?:__idy_(\d{1,3}))?$/.exec(name) ?? [];
    if (part) {
      const dimension = (dimensions[Number(place)] ??= { own: {}, levels: [] });
      if (level === undefined) {
        dimension.own[part] = value;
      } else {
        (dimension.levels[Number(level)] ??= {})[part] = value;
      }
    }
  }
  return Array.from(dimensions, (dimension) => dimension ?? { own: {}, levels: [] });
}

// Comments are typed as plain text, and shown as HTML.

export function commentToText(html: string): string {
  return htmlToText(html.replace(/\s*(?:<br\s*\/?>|<\/p>\s*<p[^>]*>)\s*/gi, '\n'));
}

export function commentToHtml(text: string): string {
  return text.trim() && plainToHtml(text);
}
