/*
 * Answers calls about people: profiles, the participants of a course, profile pictures and the
 * devices that get notifications, and it also finds people by tag. Handlers settle whether the
 * caller may see somebody first, either through a course or through mayMeet, and then hand the
 * person to profile, which decides how much detail goes out. Course lists start from participants,
 * so handlers only need to narrow, re-sort or cut them. Devices sit in one list per world, and
 * each device handler matches entries by the caller's own id.
 */
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, oneOf, optional, options, record, text } from '../schema.ts';
import type { Course } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import type { Person, Role } from '../school/people.ts';
import { context } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import { PROFILE_FIELDS } from './auth.ts';
import { lastVisit } from '../visits.ts';
import { defineTagArea } from './tags.ts';
import { pictureUrl } from './webservice.ts';

/**
 * Turns the school's role names into the id and short name that go out to clients. The two sets of
 * words cross: a `teacher` here goes out as `editingteacher`, while `teacher` is what an
 * `assistant` is called outside.
 */
const ROLES: Readonly<Record<Role, readonly [id: number, shortname: string]>> = {
  manager: [1, 'manager'],
  teacher: [3, 'editingteacher'],
  assistant: [4, 'teacher'],
  student: [5, 'student'],
};

/** What everybody who may write to somebody knows. */
export function personRecord(call: Call, person: Person) {
  return {
    id: person.id,
    fullname: fullName(person),
    profileimageurl: pictureUrl(call, person),
    profileimageurlsmall: pictureUrl(call, person, 'f2'),
  };
}

/**
 * Sample answers for the custom profile fields, by short name. A field without an entry here
 * appears in no profile. Values are strings even where they look like numbers.
 */
const values: Readonly<Record<string, string>> = {
  house: 'Heron',
  swims: '1',
  nickname: 'Sparky',
  about: '<p>The sea.</p>',
  birthday: '1236556800',
  boat: 'Petrel',
};

/**
 * Puts the record together from parts that are spread in on conditions, so a part that doesn't
 * apply is missing rather than empty. Without a course there are no roles, groups, enrolled
 * courses or last course access. A person who never visited the course gets a time one hour before
 * their last access to the site, or 0 if that is 0.
 */
function profile(call: Call, person: Person, course?: Course) {
  const { world } = call;
  const role = course && course.members.get(person.id)?.role;
  // Contact details go to the person themselves, to a manager, and to a caller who asks through a
  // course where the person is a member. Without a course the role is undefined, so other callers
  // get only the general fields.
  const near = person === call.person || call.person.manager || role !== undefined;
  // Contact fields depend on the id, so a person has the same gaps in every reply. Id 15 has an
  // address (15 % 3 is 0) and a second phone (15 % 5 is 0) but no url (15 % 4 is 3), and being odd
  // it has custom fields.
  return {
    ...personRecord(call, person),
    ...(near && {
      firstname: person.firstname,
      lastname: person.lastname,
      email: person.email,
      country: person.country,
      city: person.city,
      address: person.id % 3 ? '' : `${person.id} Quay Street`,
      phone1: person.id % 3 ? '' : `+44 117 496 01${10 + person.id}`,
      phone2: person.id % 5 ? '' : '+44 117 496 0123',
      url: person.id % 4 ? '' : `https://${person.username}.example/`,
      interests: person.interests.join(', '),
      customfields: PROFILE_FIELDS.filter((field) => person.id % 2 && field.shortname in values).map((field) => ({
        type: field.datatype,
        name: field.name,
        shortname: field.shortname,
        // Nobody asks for the birthday at sign-up, so some have none.
        value: field.datatype === 'datetime' && person.id % 4 === 1 ? '0' : values[field.shortname],
      })),
    }),
    department: '',
    institution: '',
    firstaccess: person.firstaccess,
    lastaccess: person.lastaccess,
    ...(course && {
      lastcourseaccess: lastVisit(world, person, course) || (person.lastaccess && person.lastaccess - 3600),
    }),
    description: show(call, person.description, {
      contextId: context.person(person.id),
      component: 'user',
      area: 'profile',
    }),
    descriptionformat: 1,
    ...(role && {
      roles: [{ roleid: ROLES[role][0], name: '', shortname: ROLES[role][1], sortorder: 0 }],
      groups: course.groups.filter((group) => group.members.has(person.id)).map(({ id, name }) => ({ id, name })),
      enrolledcourses: world.school
        .coursesOf(person)
        .map(({ id, fullname, shortname }) => ({ id, fullname, shortname })),
    }),
  };
}

/** Whether somebody may look at another person: they share a course, or one manages the site. */
function mayMeet({ world, person }: Call, other: Person): boolean {
  const shared = world.school.coursesOf(person).some((course) => course.members.has(other.id));
  // Somebody who teaches one of their own courses may be met by everybody, even without a shared
  // course.
  return (
    person === other ||
    person.manager ||
    shared ||
    world.school.coursesOf(other).some((course) => world.school.teaches(other, course))
  );
}

// Unknown, deleted and unreachable people are left out without an error, so the reply can be
// shorter than the request. Ids are compared as strings because the wanted values arrive as text.
define('core_user_get_users_by_field', { field: oneOf('id'), values: list(text) }, ({ field, values: wanted }, call) =>
  call.world.accounts.people
    .filter((person) => wanted.includes(String(person[field])) && !person.deleted && mayMeet(call, person))
    .map((person) => profile(call, person)),
);

define(
  'core_user_get_course_user_profiles',
  { userlist: list(record({ userid: int, courseid: int })) },
  ({ userlist }, call) =>
    userlist.flatMap(({ userid, courseid }) => {
      const course = call.world.school.enter(call.person, courseid);
      const person = call.world.accounts.byId(userid);
      // The empty array vanishes in flatMap, so a pair with an unknown, deleted or unenrolled
      // person leaves no gap in the reply.
      return person && !person.deleted && course.members.has(userid) ? [profile(call, person, course)] : [];
    }),
);

/** In the order of the site: by their last names. */
function participants({ world }: Call, course: Course): Person[] {
  // The filter makes a new array, so sorting in place, here and in the callers, doesn't disturb
  // the accounts' own order.
  return world.accounts.people
    .filter((person) => course.members.has(person.id) && !person.deleted)
    .sort((a, b) => a.lastname.localeCompare(b.lastname));
}

/**
 * `lastname` and `siteorder` have no sort of their own below, as participants already returns that
 * order.
 */
const SORTS = ['id', 'firstname', 'lastname', 'siteorder'];

define(
  'core_enrol_get_enrolled_users',
  { courseid: int, options: optional(options, []) },
  ({ courseid, options: given }, call) => {
    const course = call.world.school.enter(call.person, courseid);
    const wanted = new Map(given.map(({ name, value }) => [name, value]));
    const from = Number(wanted.get('limitfrom') ?? 0);
    const count = Number(wanted.get('limitnumber') ?? 0);
    const order = wanted.get('sortby') ?? 'id';
    if (!SORTS.includes(order)) {
      throw new SiteError('invalidparameter', `Invalid value for sortby parameter (value: ${order})`);
    }
    // Without a groupid, Number gives NaN, which equals no id, so the group stays undefined and
    // nobody is filtered out.
    const group = course.groups.find((one) => one.id === Number(wanted.get('groupid')));
    const people = participants(call, course).filter((person) => !group || group.members.has(person.id));
    if (order === 'id') people.sort((a, b) => a.id - b.id);
    // Array sorting is stable, so people with the same first name stay in the order of their last
    // names.
    if (order === 'firstname') people.sort((a, b) => a.firstname.localeCompare(b.firstname));
    // A count of 0 means no limit. From 20 with a count of 10 gives positions 20 to 29; with a
    // count of 0 it gives everything from 20 on.
    return people.slice(from, count ? from + count : undefined).map((person) => profile(call, person, course));
  },
);

define(
  'core_enrol_search_users',
  { courseid: int, search: text, searchanywhere: bool, page: int, perpage: int },
  ({ courseid, search, searchanywhere, page, perpage }, call) => {
    const course = call.world.school.enter(call.person, courseid);
    const wanted = search.toLowerCase();
    // Case doesn't matter, and an empty search matches everybody. Without searchanywhere the full
    // name itself must begin with the search text.
    const found = participants(call, course).filter((person) => {
      const name = fullName(person).toLowerCase();
      return searchanywhere ? name.includes(wanted) : name.startsWith(wanted);
    });
    // Pages count from 0: page 2 with 10 per page gives positions 20 to 29, and a page past the
    // end is empty.
    return found.slice(page * perpage, (page + 1) * perpage).map((person) => profile(call, person, course));
  },
);

define('core_user_view_user_profile', { userid: int, courseid: optional(int, 0) }, ({ userid, courseid }, call) => {
  const { accounts, school } = call.world;
  // A userid of 0 stands for the caller.
  const person = accounts.byId(userid || call.person.id);
  if (!person) throw new SiteError('invaliduser', 'Invalid user');
  if (person.deleted) throw new SiteError('userdeleted', 'This user account has been deleted');
  const course = courseid ? school.enter(call.person, courseid) : undefined;
  // When a course is given, membership in it decides alone; mayMeet is asked only without one.
  if (course ? !course.members.has(person.id) : !mayMeet(call, person)) {
    throw new SiteError('cannotviewprofile', 'You cannot view this user’s profile');
  }
  return { status: true, warnings: [] };
});

define(
  'core_user_update_picture',
  { draftitemid: int, delete: optional(bool, false), userid: optional(int, 0) },
  ({ draftitemid, delete: remove, userid }, call) => {
    const { world } = call;
    const person = world.accountSeenBy(call.person, userid);
    const place = { contextId: context.person(person.id), component: 'user' };
    const [picture] = world.files.list({ ...place, area: 'draft', itemId: draftitemid });
    // Refusing here, before old icons are removed, keeps the present picture when the draft is
    // missing or isn't an image. After this check `picture` is defined unless the call is a
    // removal.
    if (!remove && !picture?.type.startsWith('image/')) {
      return { success: false, profileimageurl: pictureUrl(call, person), warnings: [] };
    }
    for (const old of world.files.list({ ...place, area: 'icon' })) world.files.remove(old);
    person.hasPicture = !remove;
    person.pictureRevision++;
    if (!remove) {
      // The same content is stored under all three names; nothing is resized.
      for (const name of ['f1.png', 'f2.png', 'f3.png']) {
        world.files.add({ ...place, area: 'icon' }, { path: '/', name, type: picture.type, content: picture.content });
      }
    }
    return { success: true, profileimageurl: pictureUrl(call, person), warnings: [] };
  },
);

/**
 * One device of one person. Only `enable` changes once the entry is made.
 */
interface Device {
  readonly id: number;
  readonly personId: number;
  readonly appid: string;
  readonly name: string;
  readonly model: string;
  readonly platform: string;
  readonly version: string;
  readonly pushid: string;
  readonly uuid: string;
  readonly timecreated: number;
  enable: boolean;
}

/** Devices that get the school's notifications. */
const devices = memory((world): Device[] => [
  {
    id: 1,
    personId: 3,
    appid: 'com.radudiduz.demo',
    name: 'Maya’s old phone',
    model: 'P-20',
    platform: 'Android',
    version: '9',
    pushid: 'old-phone',
    uuid: 'old-phone',
    timecreated: world.birth - 300 * 86400,
    enable: false,
  },
]);

const deviceFields = { appid: text, name: text, model: text, platform: text, version: text, pushid: text, uuid: text };

define('core_user_add_user_device', deviceFields, (given, { world, person }) => {
  const all = devices(world);
  // The push key identifies a device for one person only, so the same key under another account
  // makes an entry of its own. A known device stays as it is, even when it is disabled.
  const known = all.find((one) => one.pushid === given.pushid && one.personId === person.id);
  const warning = {
    item: 'device',
    itemid: known?.id ?? 0,
    warningcode: 'existingkeyforthisuser',
    message: 'This key is already stored for this user',
  };
  // The reply is a list within a list: the inner one holds the warnings and is empty when the
  // device was added.
  if (known) return [[warning]];
  all.push({ ...given, id: all.length + 1, personId: person.id, timecreated: world.now(), enable: true });
  return [[]];
});

define('core_user_remove_user_device', { uuid: text, appid: optional(text, '') }, ({ uuid }, { world, person }) => {
  const all = devices(world);
  // Removal goes by `uuid`, not by the push key that adding compares. No match is answered with
  // `removed: false`, not with an error.
  const index = all.findIndex((one) => one.uuid === uuid && one.personId === person.id);
  if (index >= 0) all.splice(index, 1);
  return { removed: index >= 0, warnings: [] };
});

define('message_airnotifier_get_user_devices', { appid: text }, (_, { world, person }) => ({
  devices: devices(world)
    .filter((one) => one.personId === person.id)
    .map(({ personId, ...device }) => ({ ...device, userid: personId, timemodified: device.timecreated })),
  warnings: [],
}));

define(
  'message_airnotifier_enable_device',
  { deviceid: int, enable: bool },
  ({ deviceid, enable }, { world, person }) => {
    // Somebody else's device is treated like one that doesn't exist: nothing changes and success
    // is false.
    const device = devices(world).find((one) => one.id === deviceid && one.personId === person.id);
    if (device) device.enable = enable;
    return { success: !!device, warnings: [] };
  },
);

// The first function finds people with the tag whom the caller may meet; the second turns those
// entries into HTML.
defineTagArea(
  'core',
  'user',
  (call, tag) =>
    call.world.accounts.people
      .filter((person) => person.interests.includes(tag) && !person.deleted && mayMeet(call, person))
      .map((person) => ({
        heading: fullName(person),
        url: `${call.root}/user/view.php?id=${person.id}`,
        detail: '',
        picture: pictureUrl(call, person),
      })),
  (people) =>
    people
      .map(
        ({ heading, url, picture }) =>
          `<div class="user-box"><a href="${url}"><img class="userpicture" src="${picture}" alt=""></a>${heading}</div>`,
      )
      .join(''),
);
