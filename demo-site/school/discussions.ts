/*
 * Supplies the opening discussions of each forum as nested plans, looked up by the forum's name.
 * Most are written out by hand; some are generated when the module loads, among them one very long
 * thread. Ages are given in hours before the site was made, so a larger number means an older
 * post. The plans carry no post ids: a reply belongs to the post whose replies list holds it.
 */
import type { SchoolFile } from './courses.ts';
import { pdfFile, picture } from './samples.ts';
import type { TagName } from './tags.ts';

/** What the school has written in its forums before anybody signs in. */
export interface PostPlan {
  readonly author: number;
  readonly message: string;
  /** Hours before the site was made. */
  readonly ago: number;
  /**
   * Optional for a reply, and most leave it out; DiscussionPlan makes it required for the post
   * that opens a discussion.
   */
  readonly subject?: string;
  /** Only for the author of the post that it answers. */
  readonly isPrivate?: true;
  readonly tags?: readonly TagName[];
  /** Those of the text have the area "post", the others are attached. */
  readonly files?: readonly SchoolFile[];
  /**
   * Nests to any depth. A reply needs a smaller ago than the post it answers, or it would be older
   * than its question. Absent and empty both mean no replies.
   */
  readonly replies?: readonly PostPlan[];
}

/**
 * The opening post and its discussion are one object, so author, message and ago here describe the
 * first post. A group of 0 is the first group, not "no group": test for undefined, not for a falsy
 * value.
 */
export interface DiscussionPlan extends PostPlan {
  readonly subject: string;
  /** The place of its group among those of the course; absent for everybody. */
  readonly group?: number;
  readonly pinned?: true;
  readonly locked?: true;
}

/**
 * The order here is not by age: the first entries are 70, 3, 200 and 26 hours old. The generated
 * ones at the end run from "Day 24" at 230 hours back to "Day 1" at 782, one day apart. Every
 * third, from index 0 on, has one reply, two hours younger than its post.
 */
const talk: readonly DiscussionPlan[] = [
  {
    author: 4,
    subject: 'What did you find this weekend?',
    message:
      '<p>The tide was the lowest of the month on Saturday. I saw half of you out there with buckets, so: <strong>what did you find?</strong></p><p><img src="@@PLUGINFILE@@/low-tide.png" alt="The bay at low tide" width="640" height="360"></p><p>One photo, one sentence on where it was, and your best guess. Wrong guesses are welcome: they are how the good ones start.</p>',
    ago: 70,
    pinned: true,
    tags: ['rock pools', 'photography'],
    files: [{ ...picture('low-tide.png', 71), area: 'post' }],
    replies: [
      {
        author: 8,
        message:
          '<p>A small crab without claws, under the third lamp of the pier. It sat there as if it was waiting for a bus.</p><p>My guess: it has just shed its shell, and the claws will grow back?</p>',
        ago: 66,
        files: [picture('crab.png', 72), pdfFile('Field notes.pdf', 'Field notes', ['Third lamp, 8:40, 11 °C'])],
        replies: [
          {
            author: 4,
            message:
              '<p>Nearly. The shell is shed in one piece, claws and all. Yours has lost a fight, or got away from a gull. They do grow back, a little at each moult: look for two tiny buds.</p>',
            ago: 64,
            replies: [
              {
                author: 8,
                message: '<p>There <em>are</em> two buds! I thought that was dirt.</p>',
                ago: 63,
                replies: [
                  {
                    author: 11,
                    message: '<p>Can we keep it in the tank until they are back?</p>',
                    ago: 40,
                    replies: [
                      {
                        author: 4,
                        message:
                          '<p>That takes a year, and the tank has no fish it likes. Draw it, measure it, bring it home.</p>',
                        ago: 38,
                      },
                    ],
                  },
                ],
              },
            ],
          },
          {
            author: 5,
            message: '<p>Lovely notes, Lena. Hand them in with your report, they are worth it.</p>',
            ago: 60,
            isPrivate: true,
          },
        ],
      },
      {
        author: 3,
        message:
          '<p>A stone with a hole, and in the hole a second stone. I have no idea how that got in there. <a href="{site}/mod/page/view.php?id=2010">The page about the station</a> says there are piddocks here: was it one of them?</p>',
        ago: 50,
        replies: [
          {
            author: 10,
            subject: 'Piddocks!',
            message:
              '<p>Oui! Elles creusent la pierre avec leur coquille. The hole is the home, the stone moved in later.</p>',
            ago: 30,
          },
        ],
      },
      {
        author: 7,
        message:
          '<p dir="rtl" lang="ar">وجدت نجمة بحر بستة أذرع. هل هذا طبيعي؟</p><p>(A starfish with six arms. Is that normal?)</p>',
        ago: 5,
        replies: [{ author: 14, message: '<p>I counted seven on one last year. Nobody believed me.</p>', ago: 2 }],
      },
    ],
  },
  {
    author: 15,
    subject: 'Who rows on Sunday?',
    message: '<p>Two places are free in the blue boat. We leave at nine, whatever the weather says.</p>',
    ago: 3,
    group: 0,
    replies: [{ author: 11, message: '<p>Me! And I bring the tea.</p>', ago: 1 }],
  },
  {
    author: 9,
    subject: 'Lost: one left boot, size 43 &amp; a bit',
    message: '<p>Red, with a hole. It knows its way home but needs help with the stairs.</p>',
    ago: 200,
    locked: true,
    replies: [{ author: 5, message: '<p>It stands in the office. Closed!</p>', ago: 190 }],
  },
  {
    author: 6,
    subject: '霧の日の写真',
    message:
      '<p>今朝の港は真っ白でした。灯台の音だけが聞こえました。</p><p>The harbour this morning: all white, only the foghorn.</p>',
    ago: 26,
    tags: ['photography', 'weather'],
    files: [picture('fog.png', 73)],
  },
  ...Array.from({ length: 24 }, (_, index): DiscussionPlan => ({
    author: 6 + (index % 9),
    subject: `Day ${24 - index} on the water`,
    message: `<p>Wind from the ${index % 2 ? 'west' : 'south'}, ${8 + (index % 7)} knots. We saw ${index + 2} seals and came home wet.</p>`,
    ago: 230 + index * 24,
    replies:
      index % 3
        ? []
        : [{ author: 4, message: '<p>Write down where the seals were, please.</p>', ago: 228 + index * 24 }],
  })),
];

/** By the name of the forum. */
const written: Readonly<Record<string, readonly DiscussionPlan[]>> = {
  'Talk at the pier': talk,
  'News from the boats': [
    {
      author: 4,
      subject: 'The red boat is back',
      message: '<p>New planks, new paint, the old leak. Bring a sponge.</p>',
      ago: 20,
    },
  ],
  'Which boat shall we paint first?': [
    {
      author: 4,
      subject: 'Which boat shall we paint first?',
      message: '<p>We have paint for one. <strong>Say which, and why.</strong></p>',
      ago: 100,
      replies: [
        { author: 9, message: '<p>The blue one. It is more rust than boat.</p>', ago: 90 },
        { author: 12, message: '<p>The red one: it is seen from the school.</p>', ago: 80 },
      ],
    },
  ],
  'My question to the sea': [
    { author: 13, subject: 'Why is it salty?', message: '<p>And was it always?</p>', ago: 48 },
  ],
  'Guess the sound': [
    {
      author: 5,
      subject: 'Sound number one',
      message: '<p>Recorded two metres below the pier. What is it?</p>',
      ago: 75,
      replies: [
        { author: 6, message: '<p>Shrimps. Thousands of them.</p>', ago: 70 },
        { author: 14, message: '<p>Bacon in a pan.</p>', ago: 60 },
      ],
    },
  ],
  'Log book': [
    {
      author: 11,
      subject: 'Out to the lighthouse',
      message: '<p>Eleven miles, one dolphin, no wind for the way back. We rowed.</p>',
      ago: 120,
    },
  ],
  Announcements: [
    {
      author: 4,
      subject: 'Bring boots on Friday',
      message: '<p>The shore is wet. It will stay so.</p>',
      ago: 30,
      pinned: true,
    },
  ],
  'School news': [{ author: 2, subject: 'The summer fair', message: '<p>Everybody bakes, nobody pays.</p>', ago: 60 }],
  'Strange finds': [
    {
      author: 10,
      subject: 'A purse with eggs in it',
      message: '<p>Black, leathery, four horns. It lay in the seaweed.</p>',
      ago: 90,
      replies: [{ author: 4, message: '<p>A mermaid’s purse: the egg of a ray.</p>', ago: 88 }],
    },
  ],
  'Shelf 1, item 3': [longDiscussion()],
};

/** With 500 posts, up to eight levels deep: to measure with. */
function longDiscussion(): DiscussionPlan {
  // Each text is put between <p> and </p> later, so the last one closes that paragraph before its
  // list and opens a new one after it. The table above calls this function before its place in the
  // file, which works because function declarations are hoisted; a const arrow function here would
  // fail on loading.
  const texts = [
    'The third drawer holds letters of 1911. The ink has gone brown, but the hand is clear, and every line ends at the same place, as if the paper had a wall there.',
    'I compared it with the harbour master’s book. <strong>The dates agree</strong>, the names don’t.',
    'Could it be a copy? Look at the <a href="https://tides.example/">tide of that day</a>: nobody could have landed.',
    'Yes.',
    'Three things speak against it:</p><ul><li>the stamp,</li><li>the seal,</li><li>the smell of fresh glue.</li></ul><p>I would still keep it.',
  ];
  // Starts at 1 because the opening post counts too. Replies get the numbers 1 to 499, which makes
  // 500 posts in all.
  let count = 1;
  const reply = (depth: number): PostPlan => {
    // Taken before any child is built, so a parent has a lower number than its replies. As ago is
    // 1000 minus the number, every reply is younger than the post it answers.
    const number = count++;
    const replies: PostPlan[] = [];
    // The number picks how many children a post wants, so each run gives the same tree: number 5
    // has remainder 0 and wants 3, number 8 has remainder 3 and wants none. At depth 8 the answer
    // is always 0, which ends the branch.
    const wanted = depth < 8 ? [3, 1, 2, 0, 1][number % 5] : 0;
    // Count is shared by all levels and grows inside the nested calls, so it must be checked again
    // before each child. Number 499 wants one more, but count is 500 by then and it stays without.
    while (replies.length < wanted && count < 500) replies.push(reply(depth + 1));
    return {
      author: 4 + 31 * (number % 2),
      message: `<p>${number}. ${texts[number % texts.length]}</p>`,
      ago: 1000 - number,
      replies,
    };
  };
  const replies: PostPlan[] = [];
  // One top-level reply with all below it uses 20 numbers, so the pattern starts again at 21. This
  // loop therefore makes 25 of them, the last one post short.
  while (count < 500) replies.push(reply(1));
  return { author: 4, subject: 'Are the letters real?', message: `<p>${texts[0]}</p>`, ago: 1000, replies };
}

/**
 * The name must match a key exactly, so a renamed forum needs its key changed too. A forum with
 * nothing written gets an empty list, not undefined. The lists are the shared ones, not copies.
 */
export function discussionsIn(forum: string): readonly DiscussionPlan[] {
  return written[forum] ?? [];
}
