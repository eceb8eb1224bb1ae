import { formatFloat } from '@/services/utils/utils/values';
import type { AddonModFeedbackItem } from './feedback-records';

/** What the answers to one question come to, as the screen draws it. */
export interface AddonModFeedbackAnalysedItem {
  id: number;
  number: number;
  /** HTML, like the label. */
  name: string;
  label: string;
  template: 'numeric' | 'list' | 'chart';
  /** The answers, where they are listed. */
  data: readonly string[];
  /** With two decimals; missing where none is worth saying. */
  average?: string;
  chartType: string;
  chartData: number[];
  labels: string[];
}

/** One choice, as the site counts it. */
interface CountedChoice {
  answertext: string;
  answercount: number;
  /** Its share of the average, where choices have a weight. */
  avg?: number;
}

/** @param number Its place among the questions. */
export function analyseItem(
  item: AddonModFeedbackItem,
  data: readonly string[],
  number: number,
): AddonModFeedbackAnalysedItem {
  const { id, name, label, itemnumber, typ } = item;
  const analysed = { id, number: itemnumber ?? number, name, label, chartType: '', chartData: [], labels: [] };
  if (typ === 'numeric') {
    return { ...analysed, template: 'numeric', data, average: twoDecimals(averageOf(data.map(Number))) };
  }
  if (!typ.startsWith('multichoice')) {
    return { ...analysed, template: 'list', data: data.filter((answer) => answer.trim()) };
  }
  const choices = data.map((choice) => JSON.parse(choice) as CountedChoice);
  const average = choices.reduce((sum, { avg = 0 }) => sum + avg, 0);
  return {
    ...analysed,
    template: 'chart',
    data: [],
    average: average ? twoDecimals(average) : undefined,
    // Where people may choose several, the shares don't make a whole.
    chartType: item.presentation.startsWith('c') ? 'bar' : 'pie',
    chartData: choices.map(({ answercount }) => answercount),
    labels: choices.map(({ answertext }) => answertext.trim()),
  };
}

function averageOf(numbers: readonly number[]): number {
  return numbers.length ? numbers.reduce((sum, one) => sum + one, 0) / numbers.length : 0;
}

function twoDecimals(value: number): string {
  return formatFloat(value.toFixed(2));
}
