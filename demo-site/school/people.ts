/*
 * Holds the people of the school as a compact table and turns them into full records. The table
 * has just the texts that differ from person to person; flags, times and pictures are worked out
 * from the username or from the position in the table. Each row passes through one function that
 * fills in defaults for whatever is not given. The position also decides the id, and the course
 * plans refer to people by that id.
 */
import type { Person } from '../commands.ts';

export type { Person };

/**
 * Some usernames in the table are the same words, but no role is derived from them: makePeople
 * sets just the manager flag, and that for 'admin'.
 */
export type Role = 'student' | 'teacher' | 'assistant' | 'manager';

/**
 * Read by position in makePeople, so the order here and in the destructuring there must agree. All
 * seven are strings, so two swapped fields would still compile.
 */
type Row = readonly [
  username: string,
  first: string,
  last: string,
  city: string,
  country: string,
  lang: string,
  about: string,
];

/**
 * Append new rows at the end. The id is the index plus 2, so a row put in the middle moves
 * everyone after it to a new id, and the courses would enrol other people. 'student' is 3,
 * 'teacher' is 4 and 'archivist' is 35.
 */
const ROWS: readonly Row[] = [
  ['admin', 'Ingrid', 'Halvorsen', 'Bergen', 'NO', 'en', '<p>Head of the school. My door is open on Mondays.</p>'],
  [
    'student',
    'Maya',
    'Okafor',
    'Bristol',
    'GB',
    'en',
    '<p>Second year. I like <b>tide pools</b>, film cameras and anything with a keyboard.</p>',
  ],
  [
    'teacher',
    'Daniel',
    'Weiss',
    'Bristol',
    'GB',
    'en',
    '<p>Biology and field trips. Office hours: Tuesday, 2 to 4 pm, room 114.</p>',
  ],
  ['assistant', 'Priya', 'Raman', 'Cardiff', 'GB', 'en', '<p>I help in the lab and read your reports.</p>'],
  ['yuki', '由紀', '田中', '札幌', 'JP', 'ja', '<p>生物と写真が好きです。よろしくお願いします。</p>'],
  ['omar', 'عمر', 'الخطيب', 'عمّان', 'JO', 'ar', '<p>أحب الرياضيات وكرة القدم.</p>'],
  ['lena', 'Lena', 'Großmann-Böttcher', 'Köln', 'DE', 'de', '<p>Austauschschülerin aus Köln, bis zum Sommer hier.</p>'],
  ['mateo', 'Mateo', 'Fernández de la Fuente y Villaverde', 'Sevilla', 'ES', 'es', ''],
  ['chloe', 'Chloé', 'Lefèvre', 'Lyon', 'FR', 'fr', '<p>Théâtre, vélo, chocolat.</p>'],
  ['sam', 'Sam', 'Li', 'London', 'GB', 'en', ''],
  ['noa', 'נועה', 'לוי', 'חיפה', 'IL', 'he', ''],
  ['amara', 'Amara', 'Diallo', 'Dakar', 'SN', 'fr', '<p>Je prépare le concours de médecine.</p>'],
  ['oleksii', 'Олексій', 'Шевченко', 'Львів', 'UA', 'uk', ''],
  ['grace', 'Grace', "O'Sullivan", 'Cork', 'IE', 'en', '<p>Rowing team. Ask me about the boat house.</p>'],
  ['tomasz', 'Tomasz', 'Wójcik', 'Gdańsk', 'PL', 'pl', ''],
  ['ines', 'Inês', 'Carvalho', 'Porto', 'PT', 'pt', ''],
  ['jonas', 'Jonas', 'Berg', 'Malmö', 'SE', 'sv', ''],
  ['aisha', 'Aisha', 'Siddiqui', 'Leeds', 'GB', 'en', '<p>Debate club, Thursdays.</p>'],
  ['ravi', 'Ravi', 'Kapoor', 'Leicester', 'GB', 'en', ''],
  ['emily', 'Emily', 'Carter', 'Bath', 'GB', 'en', ''],
  ['kwame', 'Kwame', 'Mensah', 'Accra', 'GH', 'en', ''],
  ['hana', 'Hana', 'Nováková', 'Brno', 'CZ', 'cs', ''],
  ['luca', 'Luca', 'Moretti', 'Genova', 'IT', 'it', '<p>Cerco un compagno di studi per chimica.</p>'],
  ['zoe', 'Zoë', 'van der Berg', 'Utrecht', 'NL', 'nl', ''],
  ['minh', 'Minh', 'Nguyễn', 'Huế', 'VN', 'vi', ''],
  ['carlos', 'Carlos', 'Pereira', 'Swansea', 'GB', 'en', '<p>Teaches mathematics and plays the cello.</p>'],
  ['mei', '梅', '陈', '杭州', 'CN', 'zh-cn', ''],
  ['fatima', 'Fatima', 'Zahra', 'Rabat', 'MA', 'fr', ''],
  ['newpassword', 'Nina', 'Petrova', 'Sofia', 'BG', 'en', ''],
  ['newprofile', 'Ivo', 'Marin', 'Split', 'HR', 'en', ''],
  ['newpolicy', 'Rosa', 'Klein', 'Graz', 'AT', 'en', ''],
  ['unconfirmed', 'Finn', 'Aalto', 'Turku', 'FI', 'en', ''],
  ['former', 'Theo', 'Marsh', 'Exeter', 'GB', 'en', ''],
  ['archivist', 'Edda', 'Lind', 'Bergen', 'NO', 'en', '<p>I keep what others forget.</p>'],
];

export const PASSWORD = 'school';

/**
 * The five fields without a sensible default are required; the rest may be left out.
 */
type NewPerson = Pick<Person, 'id' | 'username' | 'firstname' | 'lastname' | 'email'> & Partial<Person>;

export function makePerson(given: NewPerson): Person {
  // The given fields are spread last so that they win over the defaults. A field passed explicitly
  // as undefined wins too and removes its default. The interests array is a new one for each call,
  // so people do not share it.
  return {
    password: PASSWORD,
    city: '',
    country: '',
    lang: 'en',
    description: '',
    interests: [],
    firstaccess: 0,
    lastaccess: 0,
    manager: false,
    hasPicture: false,
    pictureRevision: 1,
    confirmed: true,
    deleted: false,
    suspended: false,
    mustChangePassword: false,
    profileIncomplete: false,
    policyAgreed: true,
    fileKey: '',
    ...given,
  };
}

export function makePeople(now: number): Person[] {
  // Times are in seconds and step back with the index: row 2 was last seen 3 hours ago. Any
  // username that starts with 'new' gets 0 instead, so an ordinary name such as 'newton' would
  // too. The other special states hang on one exact username each, and renaming that row silently
  // loses the state. Pictures are missing at index 3, 7, 11 and so on; interests go to index 0, 3,
  // 6 and so on.
  return ROWS.map(([username, firstname, lastname, city, country, lang, description], index) =>
    makePerson({
      id: index + 2,
      username,
      firstname,
      lastname,
      email: `${username}@harbour.example`,
      city,
      country,
      lang,
      description,
      interests: index % 3 ? [] : ['photography', 'sea life'],
      firstaccess: now - 200 * 86400 - index * 3600,
      lastaccess: username.startsWith('new') ? 0 : now - index * 5400,
      manager: username === 'admin',
      hasPicture: index % 4 !== 3,
      confirmed: username !== 'unconfirmed',
      deleted: username === 'former',
      mustChangePassword: username === 'newpassword',
      profileIncomplete: username === 'newprofile',
      policyAgreed: username !== 'newpolicy',
    }),
  );
}

export function fullName(person: Person): string {
  // The given name comes first whatever the person's language, so 'yuki' becomes 由紀 田中.
  return `${person.firstname} ${person.lastname}`;
}
