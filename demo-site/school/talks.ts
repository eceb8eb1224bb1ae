/** What the school has said in its chats before anybody signs in. */
export interface TalkPlan {
  /** Hours before the site was made. */
  readonly ago: number;
  /** The place of its group among those of the course; absent for everybody. */
  readonly group?: number;
  /** Who says what, ten seconds after the one before. */
  readonly lines: readonly (readonly [author: number, text: string])[];
}

/** Theo (34) has left the school since, and Ravi (20) never was in the course. */
const evening: readonly TalkPlan[] = [
  {
    ago: 14 * 24,
    lines: [
      [4, 'enter'],
      [34, 'enter'],
      [34, 'Is this where the chat is?'],
      [4, 'This is it. You are the first.'],
      [34, 'I only came to say goodbye: we move on Saturday.'],
      [4, 'Then take this with you: <a href="{site}/mod/page/view.php?id=2010">how to read a tide table</a>.'],
      [34, 'exit'],
    ],
  },
  {
    ago: 7 * 24,
    lines: [
      [4, 'enter'],
      [8, 'enter'],
      [4, 'Good evening! Who has been on the water today?'],
      [8, 'I have. It was very wet.'],
      [8, 'And cold.'],
      [20, 'enter'],
      [20, 'I only help with the radio. Does everybody hear me?'],
      [11, 'beep all'],
      [11, 'Loud and clear. Who else is here?'],
      [4, 'beep 8'],
      [4, 'Lena, are you still there?'],
      [8, 'Yes! My tea fell over.'],
      [3, 'Same here, but with soup.'],
      [15, 'Can we talk about Sunday?'],
      [6, 'Sunday is fine.'],
      [8, 'exit'],
    ],
  },
  { ago: 3 * 24, lines: [[10, 'Nobody here? Then I go to bed.']] },
];

const radio: readonly TalkPlan[] = [
  {
    ago: 30,
    group: 0,
    lines: [
      [3, 'Blue boat to blue boat: who has the sandwiches?'],
      [7, 'They are with the anchor.'],
    ],
  },
  {
    ago: 29,
    group: 1,
    lines: [
      [6, 'Red boat here. We have your sandwiches.'],
      [8, 'Had.'],
    ],
  },
];

const TALKS: Readonly<Record<string, readonly TalkPlan[]>> = { evening, radio };

/** By the name of its talks, or as many lines as are wanted, said just now. */
export function talksOf(talks: unknown): readonly TalkPlan[] {
  const count = Number(talks);
  if (!count) return TALKS[String(talks)] ?? [];
  const lines = Array.from({ length: count }, (_, index) => [4 + (index % 3), `Line ${index + 1} of the log`] as const);
  return [{ ago: (count * 10) / 3600 + 0.01, lines }];
}
