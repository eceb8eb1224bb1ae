import type { Response, Showing } from './page.ts';

/** What a type of questions does. */
export interface Kind<Plan> {
  /** All fields that an answer can have. Others are refused: no page of the site sends them. */
  fields(plan: Plan): readonly string[];
  /** All that stands in `.formulation`, but for what every question has. */
  html(plan: Plan, showing: Showing): string;
  /** Whether enough was answered to be graded. */
  isComplete(plan: Plan, response: Response): boolean;
  /** From 0 to 1; null when a person has to decide. */
  grade(plan: Plan, response: Response): number | null;
}

export function range(length: number): number[] {
  return Array.from({ length }, (_, index) => index);
}

export function share(parts: readonly number[]): number {
  return parts.length ? parts.reduce((sum, part) => sum + part, 0) / parts.length : 0;
}
