/** What somebody may choose, and how much of the mark it brings: 1 is right, 0 wrong. */
export interface Choice {
  readonly text: string;
  readonly fraction: number;
  readonly feedback?: string;
}

/** A landscape of the school, see `pictures.ts`. */
export interface QuestionPicture {
  readonly name: string;
  readonly seed: number;
  readonly width: number;
  readonly height: number;
}

/** A shape on a picture, in pixels of its own size: "x,y;r", "x,y;w,h" or "x,y;x,y;...". */
export interface Zone {
  readonly shape: 'circle' | 'rectangle' | 'polygon';
  readonly coords: string;
  /** The place of the marker that belongs here, from 1 on. */
  readonly marker: number;
}

export interface DragItem {
  readonly text?: string;
  readonly picture?: QuestionPicture;
  readonly group: number;
  readonly infinite?: true;
}

/** A field inside a text, see `multianswer`. */
export interface Blank {
  readonly as: 'text' | 'select' | 'radio' | 'checkbox';
  readonly choices: readonly Choice[];
}

interface Common {
  /** HTML. */
  readonly text: string;
  /** 1 when absent. */
  readonly mark?: number;
  /** Shown to everybody who has finished. */
  readonly feedback?: string;
}

export type QuestionPlan = Common &
  (
    | {
        readonly type: 'shortanswer';
        readonly answers: readonly Choice[]; /* {#1} in the text: the field stands there */
      }
    | {
        readonly type: 'numerical' | 'calculated' | 'calculatedsimple';
        readonly answer: number;
        readonly tolerance: number;
        readonly units?: readonly string[];
        readonly unitAs?: 'select' | 'radio';
        readonly unitFirst?: true;
      }
    | {
        readonly type: 'multichoice' | 'calculatedmulti' | 'truefalse';
        readonly choices: readonly Choice[];
        readonly several?: true;
      }
    | {
        readonly type: 'match' | 'randomsamatch';
        readonly pairs: readonly (readonly [stem: string, answer: string])[];
        readonly others?: readonly string[];
      }
    | {
        readonly type: 'essay';
        readonly format: 'editor' | 'editorfilepicker' | 'plain' | 'monospaced' | 'noinline';
        readonly attachments?: number;
        readonly maxBytes?: number;
        readonly fileTypes?: string;
      }
    | { readonly type: 'description' }
    /** [[1]] in the text is a gap, and names the choice that belongs there. */
    | {
        readonly type: 'gapselect' | 'ddwtos';
        readonly items: readonly { readonly text: string; readonly group: number; readonly infinite?: true }[];
      }
    /** {#1} in the text is the first field. */
    | { readonly type: 'multianswer'; readonly blanks: readonly Blank[] }
    | {
        readonly type: 'ddimageortext';
        readonly background: QuestionPicture;
        readonly items: readonly DragItem[];
        /** `item`: the place of the right one, from 1 on. */
        readonly places: readonly { readonly x: number; readonly y: number; readonly item: number }[];
      }
    | {
        readonly type: 'ddmarker';
        readonly background: QuestionPicture;
        readonly markers: readonly { readonly text: string; /** 0: any number */ readonly count: number }[];
        readonly zones: readonly Zone[];
      }
    /** A type of a plugin that the app doesn't know; it has one text field. */
    | { readonly type: 'soundwave' }
    /** A type that a plugin brings to the app, see `site-plugins.ts`. The answer is a course in degrees. */
    | { readonly type: 'boat'; readonly course: number }
  );

/** Some types share a plan. */
export type PlanOf<Type extends QuestionPlan['type'], Plan = QuestionPlan> = Plan extends { readonly type: infer Types }
  ? Type extends Types
    ? Plan
    : never
  : never;
