/*
 * Keeps the notes that teachers write about people, and lets them be listed, written and deleted.
 * All three functions share one store per world and change it in place. Reading and deleting throw
 * when the caller doesn't teach the course, while writing reports a refusal for each note and
 * carries on.
 */
import { missingCapability } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, list, oneOf, optional, record, text } from '../schema.ts';
import type { Course } from '../school/courses.ts';
import { memory } from '../world.ts';

/**
 * Here userid is the person the note is about, not the one who wrote it.
 */
interface Note {
  readonly id: number;
  readonly courseid: number;
  readonly userid: number;
  readonly content: string;
  readonly format: number;
  readonly created: number;
  readonly lastmodified: number;
  /** Its author. */
  readonly usermodified: number;
  readonly publishstate: 'personal' | 'course' | 'site';
}

/**
 * The counter is separate from the array because deleting shortens the array, and ids taken from
 * its length would repeat.
 */
interface Notes {
  last: number;
  readonly all: Note[];
}

/**
 * Writers change the returned object directly, so they count on getting the same one back for the
 * same world.
 */
const notes = memory((world): Notes => {
  const write = (id: number, userid: number, publishstate: Note['publishstate'], content: string): Note => {
    // Higher ids are younger: note 1 dates from nine days before the world's birth, note 4 from
    // six.
    const time = world.birth - (10 - id) * 86400;
    const usermodified = id === 4 ? 5 : 4;
    return {
      id,
      courseid: 2,
      userid,
      content,
      format: 1,
      created: time,
      lastmodified: time,
      usermodified,
      publishstate,
    };
  };
  // The counter must equal the highest id below, so that the first new note gets 5.
  return {
    last: 4,
    all: [
      write(1, 3, 'course', '<p>Draws very well. Ask her for the cover of the report.</p>'),
      write(2, 6, 'course', '<p>Has the best eyes of the whole group.</p>'),
      write(3, 3, 'personal', '<p>Call about the camera.</p>'),
      write(4, 8, 'site', '<p>Allergic to <strong>shellfish</strong>.</p>'),
    ],
  };
});

/** Notes are between those who teach. */
function checkRight({ world, person }: Call, course: Course): void {
  if (!world.school.teaches(person, course)) throw missingCapability('notes:view');
}

define('core_notes_get_course_notes', { courseid: int, userid: optional(int, 0) }, ({ courseid, userid }, call) => {
  const course = call.world.school.enter(call.person, courseid);
  checkRight(call, course);
  // A userid of 0 stands for everybody.
  const about = notes(call.world).all.filter((note) => !userid || note.userid === userid);
  // Matches course and state. Personal notes are then narrowed further to those the caller wrote.
  const here = (state: Note['publishstate']) =>
    about.filter((note) => note.courseid === courseid && note.publishstate === state);
  // By now checkRight has thrown for those who don't teach here, so the right to manage course
  // notes can be a plain true.
  return {
    // Notes for the whole site are shown in every course that their person is in.
    sitenotes: about.filter((note) => note.publishstate === 'site' && course.members.has(note.userid)),
    coursenotes: here('course'),
    personalnotes: here('personal').filter((note) => note.usermodified === call.person.id),
    canmanagesystemnotes: call.person.manager,
    canmanagecoursenotes: true,
    warnings: [],
  };
});

define(
  'core_notes_create_notes',
  {
    notes: list(
      record({
        userid: int,
        publishstate: oneOf('personal', 'course', 'site'),
        courseid: int,
        text,
        format: optional(int, 1),
        clientnoteid: optional(text),
      }),
    ),
  },
  ({ notes: given }, call) =>
    given.map(({ userid, publishstate, courseid, text: content, format, clientnoteid }) => {
      const { school, accounts } = call.world;
      // The client's own id is echoed only if it was sent; spreading an empty object adds no key.
      const client = clientnoteid === undefined ? {} : { clientnoteid };
      // Returned, not thrown, so one bad note leaves the others in the list unaffected. An id of
      // -1 marks the refusal.
      const refuse = (errormessage: string) => ({ ...client, noteid: -1, errormessage });
      const course = school.courses.find((one) => one.id === courseid);
      if (!course || !school.teaches(call.person, course)) return refuse('You can’t write notes in this course');
      const person = accounts.byId(userid);
      if (!person || person.deleted || !course.members.has(userid)) return refuse('Invalid user');
      const state = notes(call.world);
      const time = call.world.now();
      // Raised only after the checks, so a refused note uses up no number.
      const id = ++state.last;
      const usermodified = call.person.id;
      state.all.push({
        id,
        courseid,
        userid,
        content,
        format,
        created: time,
        lastmodified: time,
        usermodified,
        publishstate,
      });
      return { ...client, noteid: id };
    }),
);

// Returns warnings only: a deleted note adds nothing to the result. An id given twice is deleted
// once and then reported as missing.
define('core_notes_delete_notes', { notes: list(int) }, ({ notes: ids }, call) => {
  const { all } = notes(call.world);
  return ids.flatMap((id) => {
    const index = all.findIndex((note) => note.id === id);
    // An unknown id gives index -1, which reads as undefined and leads to the warning.
    const note = all[index];
    if (!note) return [{ item: 'note', itemid: id, warningcode: 'badid', message: 'Note does not exist' }];
    // The right is judged by the course stored with the note, even for site notes. A throw here
    // ends the call, and notes deleted earlier in the list stay deleted.
    checkRight(call, call.world.school.course(note.courseid));
    if (note.publishstate === 'personal' && note.usermodified !== call.person.id) {
      return [{ item: 'note', itemid: id, warningcode: 'nopermission', message: 'This note is not yours' }];
    }
    // The index was looked up afresh for this id, because each removal shifts the notes behind it.
    all.splice(index, 1);
    return [];
  });
});
