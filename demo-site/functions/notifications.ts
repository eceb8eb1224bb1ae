/*
 * Stores notifications for each world, shows them to the people they are addressed to, and reports
 * through which channels somebody wants to be told. Other areas add entries through notify; the
 * registered functions list them, count them and mark them as read. Stored entries are turned into
 * the shape clients expect only when they are listed. The preference functions don't touch that
 * store: they combine fixed tables of kinds and channels with the person's saved preferences.
 */
import { missingRecord } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, optional } from '../schema.ts';
import type { Person } from '../school/people.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';
import { preferences } from './user.ts';

/**
 * Entries live in one list for all people and are told apart by their addressee. Only the read
 * time changes later: 0 means unread, any other value is the moment of reading.
 */
interface Notification {
  readonly id: number;
  readonly to: number;
  /** 0: nobody, the site itself. */
  readonly from: number;
  readonly component: string;
  readonly eventtype: string;
  readonly subject: string;
  readonly text: string;
  readonly html: string;
  /** Below the site's address. */
  readonly link: string;
  readonly linkName: string;
  readonly time: number;
  read: number;
}

/**
 * What a sender supplies. The id, the time and the unread state are filled in when the entry is
 * stored.
 */
export type News = Omit<Notification, 'id' | 'time' | 'read'>;

/**
 * In seconds, like the world's times.
 */
const DAY = 86400;

const notifications = memory((world) => {
  const list: Notification[] = [];
  // Seeds an entry for person 3, dated back from the world's birth. One that counts as read was
  // opened ten minutes after it arrived.
  const add = (days: number, read: boolean, news: Omit<News, 'to'>) => {
    const time = world.birth - Math.round(days * DAY);
    list.push({ ...news, id: list.length + 1, to: 3, time, read: read ? time + 600 : 0 });
  };
  // Counts down so that the oldest comes first and ids rise with time. The first pass gives trip
  // number 1, 153 days back; the last gives number 30, 8 days back. The run is long enough to need
  // paging.
  for (let week = 30; week > 0; week--) {
    add(week * 5 + 3, true, {
      from: 4,
      component: 'mod_forum',
      eventtype: 'posts',
      subject: `BIO-2: Field trip number ${31 - week}`,
      text: 'The boat leaves at eight. Bring boots and something warm to drink.\n---------------------\nHarbour School',
      html: '<p>The boat leaves at eight. Bring boots and something warm to drink.</p>',
      link: '/mod/forum/view.php?id=200',
      linkName: 'Announcements',
    });
  }
  add(3, true, {
    from: 0,
    component: 'mod_forum',
    eventtype: 'digests',
    subject: 'Harbour School: Forum digest',
    text: 'Your daily digest',
    html: '<h3>Strange finds</h3><p><b>由紀 田中</b>: これは何ですか？</p><p><b>Sam Li</b>: A mermaid’s purse: the egg case of a small shark.</p>',
    link: '/mod/forum/view.php?id=207',
    linkName: 'Strange finds',
  });
  add(1, false, {
    from: 4,
    component: 'mod_assign',
    eventtype: 'assign_notification',
    subject: 'Daniel Weiss has given feedback on your work',
    text: 'Well observed! See my remark about the barnacles.',
    html: '<p>Well observed! See my remark about the barnacles.</p>',
    link: '/mod/assign/view.php?id=206',
    linkName: 'Your first transect',
  });
  // 0.02 of a day is 1728 seconds, so this one arrived a little under half an hour before the
  // world's birth.
  add(0.02, false, {
    from: 0,
    component: 'core',
    eventtype: 'newlogin',
    subject: 'New sign in to your Harbour School account',
    text: 'Your account was used to sign in on a new device.',
    html: '<p>Your account was used to sign in on a new device.</p>',
    link: '/user/preferences.php',
    linkName: 'Preferences',
  });
  return list;
});

/** Tells somebody what happened, from any area of the site. */
export function notify(world: World, news: News): void {
  // An id is the list's length plus one, which stays unique only as long as entries are never
  // removed. After the 33 seeded ones, the next gets 34.
  const list = notifications(world);
  list.push({ ...news, id: list.length + 1, time: world.now(), read: 0 });
}

/**
 * Turns a stored entry into the record sent to clients. A sender of 0 becomes -10, and a read time
 * of 0 becomes null. The short message is the first line of the text. The cmid comes from the
 * first id in the link: '/mod/assign/view.php?id=206' gives 206, and a link without one gives 0.
 */
function notificationRecord(call: Call, one: Notification) {
  const { root } = call;
  return {
    id: one.id,
    useridfrom: one.from || -10,
    useridto: one.to,
    subject: one.subject,
    shortenedsubject: one.subject.slice(0, 125),
    text: one.text,
    fullmessage: one.text,
    fullmessageformat: 0,
    fullmessagehtml: one.html,
    smallmessage: one.text.split('\n')[0],
    contexturl: root + one.link,
    contexturlname: one.linkName,
    timecreated: one.time,
    timeread: one.read || null,
    read: !!one.read,
    deleted: false,
    iconurl: `${root}/theme/image.php/harbour/${one.component}/1/icon`,
    component: one.component,
    eventtype: one.eventtype,
    customdata: JSON.stringify({ notificationiconurl: '', cmid: Number(/id=(\d+)/.exec(one.link)?.[1] ?? 0) }),
  };
}

/**
 * The filter makes a new array but keeps the same entry objects. Callers may therefore sort the
 * result freely, while setting a read time on an entry changes the store.
 */
function of(world: World, person: Person): Notification[] {
  return notifications(world).filter((one) => one.to === person.id);
}

define(
  'message_popup_get_popup_notifications',
  { useridto: int, newestfirst: optional(bool, true), limit: optional(int, 0), offset: optional(int, 0) },
  ({ useridto, newestfirst, limit, offset }, call) => {
    // The account is settled first, and everything after works with the person this returns rather
    // than with the raw id.
    const whose = call.world.accountSeenBy(call.person, useridto);
    // Entries of the same second are ordered by id, which keeps pages stable. Newest first flips
    // both comparisons, so of ids 4 and 5 with equal times, 5 comes first.
    const all = of(call.world, whose).sort((a, b) => (newestfirst ? -1 : 1) * (a.time - b.time || a.id - b.id));
    // A limit of 0 means no limit. An offset of 20 with a limit of 10 gives positions 20 to 29.
    // The unread count covers the whole list, not just this page.
    return {
      notifications: all.slice(offset, limit ? offset + limit : undefined).map((one) => notificationRecord(call, one)),
      unreadcount: all.filter((one) => !one.read).length,
    };
  },
);

// The result is the bare number, without a record around it.
define(
  'message_popup_get_unread_popup_notification_count',
  { useridto: int },
  ({ useridto }, { world, person }) =>
    of(world, world.accountSeenBy(person, useridto)).filter((one) => !one.read).length,
);

define(
  'core_message_mark_notification_read',
  { notificationid: int, timeread: optional(int, 0) },
  ({ notificationid, timeread }, { world, person }) => {
    // Searches only the caller's own entries, so somebody else's id fails in the same way as one
    // that doesn't exist.
    const one = of(world, person).find((other) => other.id === notificationid);
    if (!one) throw missingRecord('data record in database table notifications.');
    // A timeread of 0 means now. Marking an entry again replaces its earlier read time.
    one.read = timeread || world.now();
    return { notificationid, warnings: [] };
  },
);

define('core_message_mark_all_notifications_as_read', { useridto: int }, ({ useridto }, { world, person }) => {
  for (const one of of(world, world.accountSeenBy(person, useridto))) {
    // Entries that were already read keep the time at which they were first opened.
    if (!one.read) one.read = world.now();
  }
  return true;
});

/** Channels through which news reach people. */
const PROCESSORS = [
  { displayname: 'Web', name: 'popup', hassettings: false },
  { displayname: 'Email', name: 'email', hassettings: false },
  { displayname: 'Mobile', name: 'airnotifier', hassettings: true },
].map((one, index) => ({ ...one, contextid: 1, userconfigured: 1, sortorder: index }));

/**
 * Each row holds the group heading, the key used in preference names, and the label. Rows with the
 * same heading are shown together.
 */
const KINDS = [
  ['Assignment', 'mod_assign_assign_notification', 'Assignment notifications'],
  ['Forum', 'mod_forum_posts', 'Subscribed forum posts'],
  ['Forum', 'mod_forum_digests', 'Subscribed forum digests'],
  ['Quiz', 'mod_quiz_submission', 'Notification of your own quiz submissions'],
  ['System', 'tavlin_newlogin', 'New login notifications'],
  ['System', 'tavlin_instantmessage', 'Personal messages between users'],
] as const;

/**
 * Builds the tree of groups, kinds and channels with the person's choice at each leaf. Passing a
 * key as the last argument narrows it to that one kind.
 */
function notificationPreferences(world: World, person: Person, only?: string) {
  const chosen = preferences(world, person);
  const kinds = KINDS.filter(([, key]) => !only || key === only);
  // The mobile channel is offered only while the site has push notifications switched on.
  const processors = PROCESSORS.filter(({ name }) => name !== 'airnotifier' || world.settings.pushNotifications);
  const state = (key: string, when: 'loggedin' | 'loggedoff', processor: string) => {
    // Looks for a choice made for this state, then for the one shared by both states, then takes
    // web and email as the default. Only a missing value falls through to the next. A stored
    // 'email' for mod_forum_posts while online leaves email checked and popup unchecked.
    const value =
      chosen.get(`message_provider_${key}_${when}`) ?? chosen.get(`message_provider_${key}_enabled`) ?? 'popup,email';
    return {
      name: when,
      displayname: when === 'loggedin' ? 'Online' : 'Offline',
      checked: value.split(',').includes(processor),
    };
  };
  // The Set drops repeated headings but keeps their first order, so the two Forum kinds share one
  // group between Assignment and Quiz. The locked mark on sign-in emails is separate from the
  // checked states, which still come from the saved choice. The enabled flag repeats the online
  // state.
  return {
    userid: person.id,
    disableall: Number(chosen.get('emailstop') ?? 0),
    processors,
    components: [...new Set(kinds.map(([component]) => component))].map((displayname) => ({
      displayname,
      notifications: kinds
        .filter(([component]) => component === displayname)
        .map(([, key, name]) => ({
          displayname: name,
          preferencekey: `message_provider_${key}`,
          processors: processors.map((processor) => ({
            displayname: processor.displayname,
            name: processor.name,
            ...(key === 'tavlin_newlogin' && processor.name === 'email'
              ? { locked: true, lockedmessage: 'Forced on' }
              : { locked: false }),
            userconfigured: 1,
            loggedin: state(key, 'loggedin', processor.name),
            loggedoff: state(key, 'loggedoff', processor.name),
            enabled: state(key, 'loggedin', processor.name).checked,
          })),
        })),
    })),
  };
}

define(
  'core_message_get_user_notification_preferences',
  { userid: optional(int, 0) },
  ({ userid }, { world, person }) => ({
    preferences: notificationPreferences(world, world.accountSeenBy(person, userid)),
    warnings: [],
  }),
);

// Reuses the same tree, cut down to personal messages, and adds the settings that concern
// messaging alone.
define('core_message_get_user_message_preferences', { userid: optional(int, 0) }, ({ userid }, { world, person }) => {
  const whose = world.accountSeenBy(person, userid);
  // Saved preferences are text, hence the conversion to a number for one and the comparison with
  // '1' for the other.
  const chosen = preferences(world, whose);
  return {
    preferences: notificationPreferences(world, whose, 'tavlin_instantmessage'),
    blocknoncontacts: Number(chosen.get('message_blocknoncontacts') ?? 0),
    entertosend: chosen.get('message_entertosend') === '1',
    warnings: [],
  };
});
