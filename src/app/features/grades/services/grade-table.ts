import { convertToElement } from '@/services/utils/text/html';
import {
  CoreGradesColumnName,
  CoreGradesReport,
  CoreGradesReportRow,
  CoreGradesTable,
  CoreGradesTableRow,
  GRADE_COLUMNS,
} from './grades-records';

/** A phone shows the first of these that the site gives. The page of an item has all of them. */
const MAIN_COLUMNS: readonly CoreGradesColumnName[] = ['grade', 'percentage', 'lettergrade'];

/** The report of a site as the table that the client draws. */
export function buildGradeTable({ tabledata }: CoreGradesReport): CoreGradesTable {
  const rows = tabledata.map((row): CoreGradesReportRow => (Array.isArray(row) ? {} : row));
  const names = GRADE_COLUMNS.filter((name) => rows.some((row) => row[name]));
  const main = MAIN_COLUMNS.find((name) => names.includes(name));
  return {
    columns: [
      { name: 'gradeitem', colspan: widthOfNames(rows), hiddenPhone: false },
      ...names.map((name) => ({ name, colspan: 1, hiddenPhone: name !== main })),
    ],
    rows: rows.map(toRow),
  };
}

function toRow(row: CoreGradesReportRow): CoreGradesTableRow {
  const { itemname, leader } = row;
  if (!itemname) {
    return { id: 0, itemtype: '', rowclass: '', rowspan: 1, colspan: 1, gradeitem: '' };
  }
  const [, kind, id] = /^(cat|row)_(\d+)/.exec(itemname.id) ?? [];
  const cells = GRADE_COLUMNS.flatMap((name) => {
    const content = row[name]?.content;
    return typeof content === 'string' ? [[name, contentOf(content)]] : [];
  });
  return {
    ...Object.fromEntries(cells),
    id: Number(id ?? 0),
    itemtype: leader || kind === 'cat' ? 'category' : 'item',
    rowclass: itemname.class ?? '',
    rowspan: leader?.rowspan || 1,
    colspan: itemname.colspan || 1,
    ...readName(itemname.content ?? ''),
  };
}

/** A name comes with an icon before it, and within a link to its page on the site. */
function readName(html: string): Pick<CoreGradesTableRow, 'gradeitem' | 'icon' | 'image' | 'link'> {
  const element = convertToElement(html);
  const link = element.querySelector('a[href]');
  const picture = element.querySelector('img');
  const icon = element.querySelector('i.icon, i.fa');
  picture?.remove();
  icon?.remove();
  return {
    // Site names carry other marks around them, such as the buttons that fold a category.
    gradeitem: (link ?? element).innerHTML.trim(),
    ...(link && { link: link.getAttribute('href') ?? undefined }),
    ...(picture?.getAttribute('src') && { image: picture.getAttribute('src') ?? undefined }),
    ...(icon && { icon: [...icon.classList].find((name) => /^fa-(?!fw$)/.test(name)) }),
  };
}

/** Sites fill an empty cell with a space. */
function contentOf(html: string): string {
  return html.replace(/^(&nbsp;|\s)+$/, '');
}

/** How many columns of the table the names take: those of the deepest item, and a bar for each category around it. */
function widthOfNames(rows: readonly CoreGradesReportRow[]): number {
  let width = 1;
  let bars: number[] = [];
  for (const { itemname, leader } of rows) {
    bars = bars.filter((height) => height > 0);
    if (itemname) {
      width = Math.max(width, bars.length + (leader ? 2 : (itemname.colspan ?? 1)));
    }
    bars = [...bars, ...(leader ? [leader.rowspan ?? 1] : [])].map((height) => height - 1);
  }
  return width;
}
