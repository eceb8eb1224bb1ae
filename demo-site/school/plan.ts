/*
 * Describes the categories and courses of the demo school as plain data. A caller passes the
 * current time and gets a list in which dates are relative to it, so deadlines and running courses
 * stay current whenever the plan is built. Fourteen courses are written out here, and the summer
 * and library courses are appended from their own modules. Courses point to categories and to
 * people by bare numeric ids, and these references are not checked here. File lists and long texts
 * come from the sample modules and are put in by reference.
 */
import type { Category, CoursePlan } from './courses.ts';
import { ALL_SORTS, HOSTILE, RICH_FILES } from './rich-texts.ts';
import { libraryCourse } from './library.ts';
import { summerCourse } from './summer.ts';
import { ARCHIVES, AWKWARD_NAMES, pdfFile, picture, SIZES, SMALL_FILES, song, textFile } from './samples.ts';

/**
 * A parent of 0 marks a top category; other parents are ids from this same list. The tree is two
 * levels deep: 4 lies under 1, and 5 under 3. Parents stand before their children, so a reader
 * going from top to bottom has met the parent already. The name of category 5 contains &amp;, so
 * names hold HTML and must not be escaped a second time. The ids are repeated as bare numbers in
 * the courses, here and in library.ts, which uses 6: renumbering a category means changing those
 * as well.
 */
export const CATEGORIES: readonly Category[] = [
  { id: 1, name: 'Sciences', description: '<p>Look closely, then ask why.</p>', parent: 0 },
  { id: 2, name: 'Languages and arts', description: '', parent: 0 },
  { id: 3, name: 'School life', description: '<p>Everything beside the lessons.</p>', parent: 0 },
  { id: 4, name: 'Field work', description: '', parent: 1 },
  { id: 5, name: 'Boats &amp; harbour', description: '<p>Life jackets on!</p>', parent: 3 },
  { id: 6, name: 'Archive', description: '', parent: 0 },
];

/**
 * The ids 5 to 29, which are the rows 'assistant' to 'fatima' in people.ts. It leaves out 'admin',
 * 'student' and 'teacher' at the start, and stops before 30, where the accounts begin that have a
 * pending step, are unconfirmed or are deleted. BIO-2 takes slice(1, 19), which gives the 18 ids
 * from 6 to 23: index 0 is skipped because person 5 already teaches that course. With 'student'
 * added by hand as 3, it has 19 students. If rows are added in people.ts ahead of these, both ends
 * of the range have to move.
 */
const everyone = Array.from({ length: 25 }, (_, index) => index + 5);
/**
 * Seconds in a day, so `now` has to be in seconds too. With milliseconds, as Date.now() returns
 * them, the 5 * DAY = 432000 of the transect deadline would be a little over seven minutes. The
 * offsets put courses and tasks into different states: the transect in BIO-2 is due in five days,
 * while 'Mein Zimmer' in DE-B1 was due two days ago. PHO starts in 20 days and ends 100 days
 * later, and HIS-1 ended 200 days ago. Keep the signs when changing a number, or the state is
 * lost.
 */
const DAY = 86400;

export function coursePlans(now: number): CoursePlan[] {
  // Person 3, 'student', is enrolled in the courses 2 to 7, 10, 11, 13 and 14. ROW, CHE-1 and
  // CHOIR leave that person out, and these are the ones with self enrolment: open in ROW, with a
  // key in CHE-1, and in CHOIR once with a key and once closed. Enrolling 3 there would leave that
  // account no way in to try. Course 1 is the site itself, with nobody enrolled and category 0,
  // which is not in CATEGORIES. MAT-2 sets numsections to 2 but lists a fourth section, so 'Left
  // over from last year' lies beyond the count.
  return [
    {
      id: 1,
      shortname: 'Harbour',
      fullname: 'Harbour School',
      summary: '<p>Learning by the sea since 1911.</p>',
      category: 0,
      format: 'site',
      hasPicture: false,
      completion: false,
      teachers: [],
      students: [],
      sections: [
        {
          name: '',
          activities: [
            {
              type: 'forum',
              name: 'School news',
              intro: '<p>What the whole school should know.</p>',
              settings: { kind: 'news' },
            },
            { type: 'url', name: 'Ferry times', place: 10, settings: { url: 'https://ferry.harbour.example/' } },
            {
              type: 'label',
              name: 'Lost and found',
              intro: '<p>A <strong>red boot</strong> waits in the office.</p>',
            },
          ],
        },
        {
          name: 'Front page',
          summary: '<h4>Welcome to Harbour School</h4><p>Boats leave for the field station every Friday at 8:00.</p>',
          activities: [
            {
              type: 'page',
              name: 'House rules',
              place: 1,
              settings: { content: '<p>Be kind. Rinse your boots. Lock the boat house.</p>' },
            },
          ],
        },
      ],
    },
    {
      id: 2,
      shortname: 'BIO-2',
      fullname: 'Life between the tides',
      summary:
        '<p>Twice a day the sea uncovers a world of its own. We count limpets, draw seaweeds and find out <strong>who eats whom</strong> on a rocky shore.</p>',
      category: 4,
      tags: ['rock pools'],
      customFields: [
        { name: 'Bring', shortname: 'bring', type: 'text', value: 'Boots, <em>dry socks</em>' },
        { name: 'Season', shortname: 'season', type: 'text', value: 'Spring' },
      ],
      teachers: [4, 5],
      students: [3, ...everyone.slice(1, 19)],
      groupNames: ['Limpets', 'Periwinkles', 'Barnacles'],
      sections: [
        {
          name: 'Welcome',
          summary:
            '<p>Start here. Bring boots.</p><p><img src="@@PLUGINFILE@@/shore.png" alt="A rocky shore at low tide" width="640" height="360"></p>',
          activities: [
            {
              type: 'forum',
              name: 'Announcements',
              intro: '<p>News from your teachers.</p>',
              settings: { kind: 'news' },
            },
            {
              type: 'page',
              name: 'How this course works',
              intro: '<p>Read this first: it takes four minutes.</p>',
              settings: {
                content:
                  '<h3>Three things every week</h3><ol><li>Read the text of the week.</li><li>Go to the shore, or watch the film.</li><li>Write down what you saw.</li></ol><p><img src="@@PLUGINFILE@@/notebook.png" alt="A field notebook"></p><p>Tide height follows roughly \\( h(t) = A \\cos(\\omega t + \\varphi) \\).</p>',
              },
              files: [picture('notebook.png', 21)],
            },
            {
              type: 'label',
              name: 'Safety',
              intro:
                '<p><img src="@@PLUGINFILE@@/waves.png" alt="High waves"></p><p><strong>Never turn your back to the sea.</strong> The next field trip leaves on Friday.</p>',
              introFiles: [picture('waves.png', 58, '/', 640, 120)],
              completion: 0,
            },
          ],
        },
        {
          name: 'Week 1: Zones of the shore',
          summary: '<p>Why do barnacles sit higher than mussels?</p>',
          activities: [
            {
              type: 'resource',
              name: 'Tide table',
              showsIntro: true,
              intro: '<p>Print it, or keep it on your phone.</p>',
              files: [
                pdfFile('Tide table.pdf', 'Tides, Harbour pier', [
                  'Mon  05:12  0.8 m   11:31  5.9 m',
                  'Tue  05:58  0.6 m   12:14  6.1 m',
                  'Wed  06:40  0.5 m   12:55  6.2 m',
                ]),
              ],
            },
            {
              type: 'folder',
              name: 'Pictures from the last trip',
              files: [
                picture('Rock pool.png', 31),
                picture('Kelp.png', 32),
                picture('Sea star.png', 33, '/Close up/'),
                song('Waves.wav', '/Sounds/'),
              ],
            },
            { type: 'url', name: 'Live camera of the pier', settings: { url: 'https://pier.harbour.example/live' } },
            {
              type: 'assign',
              name: 'Your first transect',
              showsIntro: true,
              intro:
                '<p>Lay a line from the high to the low water mark. Every two metres, count what lives in the frame. Hand in your table and two sentences: what surprised you?</p>',
              groupMode: 2,
              settings: { due: now + 5 * DAY },
            },
          ],
        },
        {
          name: 'Week 2: Who eats whom',
          activities: [
            {
              type: 'forum',
              name: 'Strange finds',
              intro: '<p>Show us what you found and guess what it is.</p>',
              groupMode: 2,
              settings: { kind: 'general' },
            },
            {
              type: 'quiz',
              name: 'Food webs',
              intro: '<p>Ten questions, as many attempts as you like.</p>',
              completion: 2,
              settings: {},
            },
            { type: 'book', name: 'Field guide', intro: '<p>Sixty species with drawings.</p>', settings: {} },
            { type: 'glossary', name: 'Words of the shore', settings: {} },
          ],
        },
        {
          name: 'Week 3: The big survey',
          restriction: 'Available from <strong>next Monday</strong>',
          activities: [
            {
              type: 'choice',
              name: 'Which beach do we survey?',
              restriction: 'Available when <strong>Food webs</strong> is complete',
              settings: {},
            },
            { type: 'data', name: 'Survey results', visible: false, settings: {} },
          ],
        },
        {
          name: 'Notes for teachers',
          visible: false,
          activities: [
            {
              type: 'page',
              name: 'Answers',
              visible: false,
              settings: { content: '<p>Barnacles stand drying out better.</p>' },
            },
          ],
        },
      ],
    },
    {
      id: 3,
      shortname: 'MAT-2',
      fullname: 'Mathematics: curves, change and chance',
      summary: '<p>From the slope of a hill to the odds of rain.</p>',
      category: 1,
      teachers: [27],
      students: [3, 6, 7, 8, 11, 14, 20, 21],
      format: 'weeks',
      formatOptions: [
        { name: 'coursedisplay', value: 1 },
        { name: 'numsections', value: 2 },
      ],
      customFields: [{ name: 'Season', shortname: 'season', type: 'text', value: 'Spring' }],
      sections: [
        {
          name: '',
          activities: [{ type: 'forum', name: 'Questions about the homework', settings: { kind: 'general' } }],
        },
        {
          name: '',
          activities: [
            {
              type: 'page',
              name: 'The derivative',
              settings: {
                content: "<p>The slope at one point:</p><p>$$f'(x) = \\lim_{h \\to 0} \\frac{f(x+h) - f(x)}{h}$$</p>",
              },
            },
            { type: 'quiz', name: 'Slopes', completion: 2, settings: {} },
          ],
        },
        { name: '', activities: [{ type: 'lesson', name: 'Chance and dice', settings: {} }] },
        { name: 'Left over from last year', activities: [] },
      ],
    },
    {
      id: 4,
      shortname: 'DE-B1',
      fullname: 'Deutsch B1: Alltag, Arbeit und Donaudampfschifffahrtsgesellschaftskapitänsmützen',
      summary: '<p>Wir sprechen, lesen und schreiben über alles, was den Alltag ausmacht.</p>',
      category: 2,
      lang: 'de',
      teachers: [8],
      students: [3, 9, 10, 12, 13, 17],
      sections: [
        { name: 'Allgemeines', activities: [{ type: 'forum', name: 'Ankündigungen', settings: { kind: 'news' } }] },
        {
          name: 'Kapitel 1: Wohnen',
          activities: [
            {
              type: 'resource',
              name: 'Übungsblatt',
              files: [textFile('Übung 1.txt', 'Beschreibe deine Wohnung in zehn Sätzen.\n')],
            },
            {
              type: 'assign',
              name: 'Mein Zimmer',
              intro: '<p>Schreibe einen Text von 150 Wörtern.</p>',
              settings: { due: now - 2 * DAY },
            },
          ],
        },
      ],
    },
    {
      id: 5,
      shortname: 'AR-1',
      fullname: 'اللغة العربية للمبتدئين',
      summary: '<p dir="rtl">نتعلم الحروف والكلمات الأولى معًا.</p>',
      category: 2,
      lang: 'ar',
      teachers: [7],
      students: [3, 6, 15, 16],
      sections: [
        {
          name: 'الدرس الأول',
          activities: [{ type: 'page', name: 'الحروف', settings: { content: '<p dir="rtl">ا ب ت ث ج ح خ</p>' } }],
        },
      ],
    },
    {
      id: 6,
      shortname: 'PHO',
      fullname: '写真とデザイン',
      summary: '<p>光、色、かたち。週に一枚、写真を撮ります。</p>',
      category: 2,
      lang: 'ja',
      hasPicture: false,
      teachers: [6],
      students: [3, 9, 10],
      startdate: now + 20 * DAY,
      enddate: now + 120 * DAY,
      sections: [{ name: '第1週', activities: [{ type: 'assign', name: '今週の一枚', settings: {} }] }],
    },
    {
      id: 7,
      shortname: 'HIS-1',
      fullname: 'History of the harbour town',
      category: 3,
      teachers: [4],
      students: [3, 11, 12],
      startdate: now - 400 * DAY,
      enddate: now - 200 * DAY,
      hasPicture: false,
      sections: [
        {
          name: 'Sources',
          activities: [
            { type: 'page', name: 'The fire of 1911', settings: { content: '<p>It began in the sail loft.</p>' } },
            { type: 'quiz', name: 'Streets and their names', completion: 2 },
          ],
        },
      ],
    },
    {
      id: 8,
      shortname: 'ROW',
      fullname: 'Rowing club',
      summary: '<p>No experience needed. You will get wet.</p>',
      category: 3,
      completion: false,
      teachers: [15],
      students: [9, 10, 11],
      selfEnrolment: [{ name: 'Join the club' }],
      sections: [
        { name: 'Training', activities: [{ type: 'forum', name: 'Who is coming?', settings: { kind: 'general' } }] },
      ],
    },
    {
      id: 9,
      shortname: 'CHE-1',
      fullname: 'Chemistry in the kitchen',
      summary: '<p>Eat your results.</p>',
      category: 1,
      teachers: [5],
      students: [9, 10],
      selfEnrolment: [{ name: 'With a key', key: 'saffron' }],
      guests: {},
      sections: [
        {
          name: 'Salt',
          activities: [
            { type: 'page', name: 'Why salt melts ice', settings: { content: '<p>It lowers the freezing point.</p>' } },
          ],
        },
      ],
    },
    {
      id: 10,
      shortname: 'FILES',
      fullname: 'Archive of the field station',
      summary: '<p>Recordings and measurements, large and small.</p>',
      category: 4,
      teachers: [4],
      students: [3, 9],
      hasPicture: false,
      sections: [
        {
          name: 'Measurements',
          activities: [
            { type: 'folder', name: 'Names from everywhere', files: AWKWARD_NAMES },
            { type: 'folder', name: 'Packed files', files: ARCHIVES },
            { type: 'folder', name: 'Recordings of all sizes', files: SIZES },
            { type: 'folder', name: 'Two hundred samples', files: SMALL_FILES },
            { type: 'page', name: 'All sorts of content', files: RICH_FILES, settings: { content: ALL_SORTS } },
            { type: 'page', name: 'A text that misbehaves', settings: { content: HOSTILE } },
          ],
        },
      ],
    },
    {
      id: 11,
      shortname: 'LICENCE',
      fullname: 'Boat licence: the theory test',
      summary: '<p>One test, nothing else.</p>',
      category: 5,
      format: 'singleactivity',
      formatOptions: [{ name: 'activitytype', value: 'quiz' }],
      teachers: [15],
      students: [3, 6, 7],
      sections: [
        {
          name: '',
          activities: [{ type: 'quiz', name: 'Theory test', intro: '<p>Thirty questions.</p>', completion: 2 }],
        },
      ],
    },
    {
      id: 12,
      shortname: 'CHOIR',
      fullname: 'Choir of the lighthouse',
      summary: '<p>Two ways in: with the key of the choir, or, in spring, without one.</p>',
      category: 2,
      teachers: [15],
      students: [9, 12],
      selfEnrolment: [
        { name: 'Members of last year', key: 'alto' },
        { name: 'New voices', closed: 'Enrolment opens on 1 March' },
      ],
      guests: { password: 'listen' },
      payment: true,
      sections: [
        {
          name: 'Rehearsals',
          activities: [{ type: 'page', name: 'When and where', settings: { content: '<p>Mondays at six.</p>' } }],
        },
      ],
    },
    {
      id: 13,
      shortname: 'NEXT',
      fullname: 'Life in deep water (in preparation)',
      category: 4,
      visible: false,
      hasPicture: false,
      teachers: [4],
      students: [3],
      sections: [
        { name: 'Ideas', activities: [{ type: 'forum', name: 'Between teachers', settings: { kind: 'general' } }] },
      ],
    },
    {
      id: 14,
      shortname: 'LOG',
      fullname: 'Log book of the Petrel',
      summary: '<p>Shown in the format of a plugin.</p>',
      category: 5,
      format: 'boat',
      teachers: [4],
      students: [3, 6],
      sections: [
        {
          name: 'This week',
          activities: [{ type: 'page', name: 'To the island', settings: { content: '<p>Wind from the west.</p>' } }],
        },
      ],
    },
    summerCourse(now),
    libraryCourse(now),
  ];
}
