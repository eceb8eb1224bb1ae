/*
 * Keeps the forums of a world in memory and answers the calls that read and change them. The state
 * is filled from the discussion plans on first use, and later calls change those same objects in
 * place. A call first opens a forum, discussion or post, which settles whether the person may see
 * it, then asks one of the may… functions about the action, and only then writes. Answers are
 * built from the visible posts, so counts and lists differ from person to person. Teachers pass
 * most of the limits on groups, time and locks.
 */
import { activitiesFor, areaOf, commonFields, defineView, noteChange, viewed } from '../activities.ts';
import { missingCapability, missingRecord, SiteError } from '../errors.ts';
import { fileUrl } from '../files.ts';
import { ratingInfo } from '../ratings.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, oneOf, optional, options, text } from '../schema.ts';
import type { Activity } from '../school/courses.ts';
import { discussionsIn } from '../school/discussions.ts';
import type { DiscussionPlan, PostPlan } from '../school/discussions.ts';
import { fullName } from '../school/people.ts';
import { context } from '../school/school.ts';
import { TAGS, tagRecords } from '../school/tags.ts';
import type { TagName } from '../school/tags.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';
import { defineTagArea } from './tags.ts';
import { pictureUrl } from './webservice.ts';

/**
 * The last three fields can be written because an edit changes the post in place; the rest stays
 * as it was when the post was made.
 */
interface Post {
  readonly id: number;
  /** 0 for the first one of a discussion. */
  readonly parent: number;
  readonly authorId: number;
  readonly created: number;
  readonly isPrivate: boolean;
  readonly tags: readonly TagName[];
  subject: string;
  message: string;
  modified: number;
}

/**
 * The list of posts is never replaced, only changed in place: replies are pushed to its end and
 * deleted posts spliced out. A parent therefore stands before its answers, which deletion relies
 * on.
 */
interface Discussion {
  readonly id: number;
  readonly forum: Activity;
  /** -1 for everybody. */
  readonly groupId: number;
  /** The first one begins it. */
  readonly posts: Post[];
  readonly starredBy: Set<number>;
  readonly subscribers: Set<number>;
  pinned: boolean;
  locked: boolean;
}

/**
 * No group is found under this number, so maySee treats such a discussion as open to all who can
 * open the forum.
 */
const EVERYBODY = -1;
/** For so long people may change what they wrote, in seconds. */
const EDITING_TIME = 1800;

/** Plain text in, HTML out: subjects are kept as the site shows them. */
function escaped(subject: string): string {
  // The ampersand goes first. Replaced last, it would also hit the ones that the other two
  // replacements have just put in, and a "less than" sign would come out escaped twice.
  return subject.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

interface Forums {
  readonly discussions: Discussion[];
  /** The posts that each person has read. */
  readonly read: Map<number, Set<number>>;
  /**
   * The last numbers given out. Both are raised before use, so the first discussion is 401 and the
   * first post 4001, and a number is not used again after a deletion.
   */
  lastDiscussion: number;
  lastPost: number;
}

/**
 * Every function here reaches the state through this one, and their changes last only because the
 * same object comes back for the same world. The group in a plan is a position in the course's
 * groups, not an id, and 0 is a valid one; hence the comparison with undefined.
 */
const forums = memory((world) => {
  const state: Forums = { discussions: [], read: new Map(), lastDiscussion: 400, lastPost: 4000 };
  for (const forum of world.school.allOf('forum')) {
    const { groups } = world.school.course(forum.courseId);
    for (const plan of discussionsIn(forum.name)) {
      const posts = writePosts(world, state, forum, plan);
      state.discussions.push({
        id: ++state.lastDiscussion,
        forum,
        groupId: plan.group === undefined ? EVERYBODY : groups[plan.group].id,
        posts,
        starredBy: new Set(),
        subscribers: new Set([plan.author]),
        pinned: !!plan.pinned,
        locked: !!plan.locked,
      });
    }
  }
  return state;
});

/** The first post of a discussion, and all replies below it. */
function writePosts(world: World, state: Forums, forum: Activity, discussion: DiscussionPlan): Post[] {
  const posts: Post[] = [];
  // Writes a post and then, one by one, each reply with everything below it. Numbers thus rise in
  // reading order, and a parent is in the list before its answers.
  const write = (plan: PostPlan, parent: number, subject: string) => {
    const id = ++state.lastPost;
    // Plans give the age in hours before the world began: an ago of 2 lies 7200 seconds before its
    // birth.
    const created = world.birth - plan.ago * 3600;
    const { author: authorId, message, isPrivate = false, tags = [], files = [], replies = [] } = plan;
    const times = { created, modified: created };
    posts.push({ id, parent, authorId, subject: plan.subject ?? subject, message, ...times, isPrivate, tags });
    for (const file of files) world.files.add(areaOf(forum, file.area ?? 'attachment', id), file, created);
    // Built from the subject of the discussion and not of the parent, so deep replies do not pile
    // up "Re: Re:". A subject in the reply's own plan takes precedence.
    for (const reply of replies) write(reply, id, `Re: ${discussion.subject}`);
  };
  write(discussion, 0, discussion.subject);
  return posts;
}

const kindOf = (forum: Activity) => String(forum.settings.kind ?? 'general');
/**
 * Goes by the time of writing, so an edit does not move a discussion up. The list must not be
 * empty, or the result is -Infinity.
 */
const lastPostOf = ({ posts }: Discussion) => Math.max(...posts.map(({ created }) => created));

function teaches({ world, person }: Call, forum: Activity): boolean {
  return world.school.teaches(person, world.school.course(forum.courseId));
}

function isOver({ world }: Call, forum: Activity): boolean {
  // Without a cutoff the comparison is with Infinity, which is never below the present, so the
  // forum stays open.
  return Number(forum.settings.cutoff ?? Infinity) < world.now();
}

// Who sees what

function maySee(call: Call, { forum, groupId }: Discussion): boolean {
  // Only group mode 1 hides discussions from outsiders; in the other modes the group is no bar to
  // reading. A discussion for everybody has no group to find and passes at once.
  const group = call.world.school.course(forum.courseId).groups.find(({ id }) => id === groupId);
  return !group || forum.groupMode !== 1 || group.members.has(call.person.id) || teaches(call, forum);
}

/**
 * Teachers get the live list itself and others a filtered copy, so callers must not sort or change
 * the result. Private replies are left to their author and to the author of the post they answer.
 */
function visiblePosts(call: Call, { forum, posts }: Discussion): Post[] {
  const mine = call.person.id;
  if (teaches(call, forum)) return posts;
  // Looks at every post in the discussion, so whoever began it counts as having answered too.
  const hasAnswered = posts.some(({ authorId }) => authorId === mine);
  return posts.filter((post) => {
    // In a question forum the opening post, with parent 0, stays visible, while replies wait until
    // the person has written one.
    if (kindOf(forum) === 'qanda' && post.parent && !hasAnswered) return false;
    const parent = posts.find(({ id }) => id === post.parent);
    return !post.isPrivate || post.authorId === mine || parent?.authorId === mine;
  });
}

function openForum({ world, person }: Call, instance: number): Activity {
  return world.school.openInstance(person, 'forum', instance);
}

function openDiscussion(call: Call, id: number): Discussion {
  const found = forums(call.world).discussions.find((one) => one.id === id);
  if (!found) throw missingRecord('data record in database table forum_discussions.');
  // This takes the activity's own id, while openForum starts from the instance number that callers
  // send.
  call.world.school.open(call.person, found.forum.id);
  if (!maySee(call, found))
    throw new SiteError('notingroup', 'Sorry, but you need to be part of the group to see this.');
  return found;
}

/**
 * Finds the discussion by the post's number, then goes through openDiscussion so that its checks
 * apply, and looks for the post again among the visible ones. An unknown number is a missing
 * record; a known but hidden post is a lack of permission.
 */
function openPost(call: Call, id: number): { readonly discussion: Discussion; readonly post: Post } {
  const found = forums(call.world).discussions.find(({ posts }) => posts.some((post) => post.id === id));
  if (!found) throw missingRecord('data record in database table forum_posts.');
  const discussion = openDiscussion(call, found.id);
  const post = visiblePosts(call, discussion).find((one) => one.id === id);
  if (!post) throw new SiteError('noviewdiscussionspermission', 'You do not have permission to view this post');
  return { discussion, post };
}

// Who may do what

function mayStart(call: Call, forum: Activity, groupId: number): boolean {
  const kind = kindOf(forum);
  // Teachers are settled first, so neither the cutoff nor a news forum stops them; a single
  // discussion forum takes no second discussion even from them.
  if (teaches(call, forum)) return kind !== 'single';
  if (kind === 'news' || kind === 'single' || isOver(call, forum)) return false;
  // Forums are compared as objects, which needs the school to hand out the same Activity each
  // time.
  const mine = forums(call.world).discussions.some(
    (one) => one.forum === forum && one.posts[0].authorId === call.person.id,
  );
  if (kind === 'eachuser' && mine) return false;
  const { groups } = call.world.school.course(forum.courseId);
  if (!forum.groupMode || !groups.length) return true;
  // Group 0 stands for any group of the person's own. A member of group 7 alone gets true for 0
  // and 7, and false for 8 or for -1.
  return groups.some(({ id, members }) => members.has(call.person.id) && (!groupId || id === groupId));
}

/**
 * Nobody can answer a private reply, not even a teacher. The lock, the news kind and the cutoff
 * hold back only the others.
 */
function mayReply(call: Call, { forum, locked }: Discussion, { isPrivate }: Post): boolean {
  return !isPrivate && (teaches(call, forum) || (!locked && kindOf(forum) !== 'news' && !isOver(call, forum)));
}

/**
 * The limit itself is already too late: after 1799 seconds authors may still edit, after 1800 no
 * longer. It runs from the time of writing, so an edit does not extend it.
 */
function mayEdit(call: Call, { forum }: Discussion, { authorId, created }: Post): boolean {
  return teaches(call, forum) || (authorId === call.person.id && call.world.now() - created < EDITING_TIME);
}

/**
 * Builds on mayEdit, so authors have the same half hour, and lose the right sooner once there is
 * an answer. The opening post of a single discussion forum stays even for teachers, since the
 * whole discussion would go with it.
 */
function mayDelete(call: Call, discussion: Discussion, post: Post): boolean {
  const isAnswered = discussion.posts.some(({ parent }) => parent === post.id);
  const isWhole = !post.parent && kindOf(discussion.forum) === 'single';
  return !isWhole && mayEdit(call, discussion, post) && (!isAnswered || teaches(call, discussion.forum));
}

// What has been read

function isUnread({ world, person }: Call, { id, authorId, created }: Post): boolean {
  // Posts from more than three days before the world began count as read, which keeps old sample
  // discussions from showing up as new. A person with no set of read posts yet has read nothing,
  // so newer posts by others are unread.
  const isNew = created > world.birth - 3 * 86400;
  return isNew && authorId !== person.id && !forums(world).read.get(person.id)?.has(id);
}

/**
 * Marks only the posts it is given. Callers pass the visible ones, so a reply that is hidden now
 * still counts as unread when it appears later.
 */
function readAll({ world, person }: Call, posts: readonly Post[]): void {
  const { read } = forums(world);
  const own = read.get(person.id) ?? new Set();
  posts.forEach(({ id }) => own.add(id));
  read.set(person.id, own);
}

// As the site shows them

function attachments(call: Call, forum: Activity, post: Post) {
  // Only the files attached to the post are listed; those in the area "post" go with the message
  // and are handed to show in postRecord.
  return call.world.files.list(areaOf(forum, 'attachment', post.id)).map((file) => ({
    filename: file.name,
    filepath: file.path,
    filesize: file.content().size,
    url: fileUrl(call.root, file),
    timemodified: file.changed,
  }));
}

/**
 * The form of a post that all reading calls start from. Parent 0 becomes null, and "Re: " is added
 * just once: "Tides" gives "Re: Tides", which then stays as it is. A tag's number is its position
 * in TAGS plus one, so reordering that list would renumber the tags.
 */
function postRecord(call: Call, discussion: Discussion, post: Post) {
  const { forum } = discussion;
  // Each author must be a known account; there is no form for a missing one.
  const author = call.world.accounts.byId(post.authorId)!;
  const { groups } = call.world.school.course(forum.courseId);
  return {
    id: post.id,
    parentid: post.parent || null,
    subject: show(call, post.subject),
    replysubject: post.subject.startsWith('Re: ') ? post.subject : `Re: ${post.subject}`,
    message: show(call, post.message, areaOf(forum, 'post', post.id)),
    author: {
      id: author.id,
      fullname: fullName(author),
      groups: forum.groupMode
        ? groups.filter(({ members }) => members.has(author.id)).map(({ id, name }) => ({ id, name }))
        : [],
      urls: { profileimage: pictureUrl(call, author) },
    },
    timecreated: post.created,
    unread: isUnread(call, post),
    isprivatereply: post.isPrivate,
    capabilities: {
      reply: mayReply(call, discussion, post),
      edit: mayEdit(call, discussion, post),
      delete: mayDelete(call, discussion, post),
    },
    urls: { view: `${call.root}/mod/forum/discuss.php?d=${discussion.id}#p${post.id}` },
    attachments: attachments(call, forum, post),
    tags: post.tags.map((name) => ({ tagid: TAGS.indexOf(name) + 1, displayname: name })),
  };
}

/**
 * The id is that of the opening post, and the discussion's own number stands under discussion.
 * Replies and unread posts are counted among the visible ones: in a question forum with five
 * replies, a student who has written nothing gets 0 replies.
 */
function discussionRecord(call: Call, discussion: Discussion) {
  const { id, forum, groupId, pinned, locked, starredBy } = discussion;
  const posts = visiblePosts(call, discussion);
  // Filtering keeps the order, so the opening post comes first as long as it is visible.
  const [first] = posts;
  const author = call.world.accounts.byId(first.authorId)!;
  return {
    id: first.id,
    discussion: id,
    subject: show(call, first.subject),
    groupid: groupId,
    userid: author.id,
    userfullname: fullName(author),
    userpictureurl: pictureUrl(call, author),
    created: first.created,
    timemodified: Math.max(...posts.map(({ created }) => created)),
    numreplies: posts.length - 1,
    numunread: posts.filter((post) => isUnread(call, post)).length,
    pinned,
    locked,
    starred: starredBy.has(call.person.id),
    canlock: teaches(call, forum),
    canfavourite: true,
  };
}

/**
 * Pin and lock are the same for all, while the star belongs to the person who asks.
 */
function stateRecord({ person }: Call, { pinned, locked, starredBy }: Discussion) {
  return { pinned, locked, userstate: { favourited: starredBy.has(person.id) } };
}

// Reading

define('mod_forum_get_forums_by_courses', { courseids: optional(list(int), []) }, ({ courseids }, call) =>
  activitiesFor(call, 'forum', courseids).activities.map((forum) => {
    // The shared fields call the number coursemodule; this answer carries it as cmid instead.
    const { coursemodule: cmid, ...common } = commonFields(call, forum);
    const { settings } = forum;
    return {
      ...common,
      cmid,
      type: kindOf(forum),
      duedate: settings.due ?? 0,
      cutoffdate: settings.cutoff ?? 0,
      assessed: settings.assessed ?? 0,
      scale: settings.ratingScale ?? 0,
      maxbytes: 2 * 1024 * 1024,
      maxattachments: settings.maxFiles ?? 3,
      numdiscussions: forums(call.world).discussions.filter((one) => one.forum === forum && maySee(call, one)).length,
      cancreatediscussions: mayStart(call, forum, 0),
      istracked: true,
    };
  }),
);

type Compare = (a: Discussion, b: Discussion) => number;
/**
 * These compare b with a, so the larger value comes first. ORDERS negates the result for the
 * opposite order instead of reversing a sorted list, which would send pinned discussions to the
 * end.
 */
const newestFirst: Compare = (a, b) => b.posts[0].created - a.posts[0].created;
const latestFirst: Compare = (a, b) => lastPostOf(b) - lastPostOf(a);
const mostFirst: Compare = (a, b) => b.posts.length - a.posts.length;

/** By the number that the site gives to an order, from 1. */
const ORDERS: readonly Compare[] = [
  latestFirst,
  (a, b) => -latestFirst(a, b),
  newestFirst,
  (a, b) => -newestFirst(a, b),
  mostFirst,
  (a, b) => -mostFirst(a, b),
];

function listDiscussions(call: Call, forumId: number, compare: Compare, page: number, perPage: number) {
  const forum = openForum(call, forumId);
  const all = forums(call.world).discussions.filter((one) => one.forum === forum && maySee(call, one));
  // Pinned ones lead in every order, and equal ones go by number, the newest first, so pages do
  // not overlap by chance. The filter above made a new array, so sorting leaves the stored order
  // alone.
  all.sort((a, b) => Number(b.pinned) - Number(a.pinned) || compare(a, b) || b.id - a.id);
  // A negative page counts as the first, and 0 per page gives the whole list. Page 1 with 10 per
  // page takes positions 10 to 19.
  const shown = perPage ? all.slice(Math.max(page, 0) * perPage, (Math.max(page, 0) + 1) * perPage) : all;
  return { discussions: shown.map((one) => discussionRecord(call, one)), warnings: [] };
}

define(
  'mod_forum_get_forum_discussions',
  { forumid: int, sortorder: optional(int, -1), page: optional(int, -1), perpage: optional(int, 0) },
  ({ forumid, sortorder, page, perpage }, call) => {
    // The default -1 means the first order. Otherwise 3 picks position 2, newest first, while 0 or
    // 7 fall outside the six and are refused.
    const order = ORDERS[sortorder === -1 ? 0 : sortorder - 1];
    if (!order) throw new SiteError('invalidparameter', 'Unknown sort order');
    return listDiscussions(call, forumid, order, page, perpage);
  },
);

// DESC puts the latest reply first and ASC the reverse, with pinned discussions on top either way.
define(
  'mod_forum_get_forum_discussions_paginated',
  {
    forumid: int,
    sortby: optional(oneOf('id', 'timemodified', 'timestart', 'timeend'), 'timemodified'),
    sortdirection: optional(oneOf('ASC', 'DESC'), 'DESC'),
    page: optional(int, -1),
    perpage: optional(int, 0),
  },
  ({ forumid, sortdirection, page, perpage }, call) =>
    listDiscussions(call, forumid, ORDERS[sortdirection === 'DESC' ? 0 : 1], page, perpage),
);

/**
 * Copies before sorting, because a teacher's visible posts are the stored list. The sign also
 * covers the tie-break: of posts 4001 and 4002 from the same second, DESC gives 4002 first.
 */
function sorted(posts: readonly Post[], by: 'created' | 'modified' | 'id', direction: 'ASC' | 'DESC'): Post[] {
  const sign = direction === 'ASC' ? 1 : -1;
  return [...posts].sort((a, b) => sign * (a[by] - b[by] || a.id - b.id));
}

define(
  'mod_forum_get_discussion_posts',
  {
    discussionid: int,
    sortby: optional(oneOf('created', 'modified', 'id'), 'created'),
    sortdirection: optional(oneOf('ASC', 'DESC'), 'DESC'),
  },
  ({ discussionid, sortby, sortdirection }, call) => {
    const discussion = openDiscussion(call, discussionid);
    const posts = sorted(visiblePosts(call, discussion), sortby, sortdirection);
    return {
      posts: posts.map((post) => postRecord(call, discussion, post)),
      ratinginfo: ratingInfo(call, discussion.forum, 'post', posts),
      warnings: [],
    };
  },
);

define(
  'mod_forum_get_forum_discussion_posts',
  {
    discussionid: int,
    sortby: optional(oneOf('created', 'modified', 'id'), 'created'),
    sortdirection: optional(oneOf('ASC', 'DESC'), 'DESC'),
  },
  ({ discussionid, sortby, sortdirection }, call) => {
    const discussion = openDiscussion(call, discussionid);
    const posts = sorted(visiblePosts(call, discussion), sortby, sortdirection);
    return {
      posts: posts.map((post) => {
        // The older, flat form is made from the same record, so both calls agree on texts and
        // rights. What differs is taken apart here: the author is spread over three fields, unread
        // is turned into its opposite, and a file's url is renamed to fileurl.
        const { author, capabilities, attachments: files, ...record } = postRecord(call, discussion, post);
        return {
          id: record.id,
          parent: post.parent,
          subject: record.subject,
          message: record.message,
          userid: author.id,
          userfullname: author.fullname,
          userpictureurl: author.urls.profileimage,
          created: record.timecreated,
          postread: !record.unread,
          canreply: capabilities.reply,
          isprivatereply: record.isprivatereply,
          attachments: files.map(({ url: fileurl, ...file }) => ({ ...file, fileurl })),
          tags: tagRecords(post.tags, context.activity(discussion.forum.id)),
        };
      }),
      ratinginfo: ratingInfo(call, discussion.forum, 'post', posts),
      warnings: [],
    };
  },
);

define('mod_forum_get_discussion_post', { postid: int }, ({ postid }, call) => {
  const { discussion, post } = openPost(call, postid);
  return { post: postRecord(call, discussion, post), warnings: [] };
});

define('mod_forum_get_forum_access_information', { forumid: int }, ({ forumid }, call) => {
  const forum = openForum(call, forumid);
  const rights = teaches(call, forum);
  return { canpostprivatereply: rights, cancanposttomygroups: true, cancanoverridecutoff: rights, warnings: [] };
});

define('mod_forum_can_add_discussion', { forumid: int, groupid: optional(int, 0) }, ({ forumid, groupid }, call) => {
  const forum = openForum(call, forumid);
  const rights = teaches(call, forum);
  // The part about the group matters where a forum has a group mode but its course has no groups:
  // mayStart then agrees to any number, and writing to everybody is still left to teachers.
  return {
    status: mayStart(call, forum, groupid) && (groupid !== EVERYBODY || rights || !forum.groupMode),
    canpindiscussions: rights,
    cancreateattachment: true,
    warnings: [],
  };
});

// Writing

type Options = readonly { readonly name: string; readonly value: string }[];

/** The options that a function knows, by name; any other is refused. */
function readOptions(given: Options, ...known: readonly string[]): Map<string, number> {
  // Values must be plain digits, so "-1" and "true" are refused like an unknown name. If a name is
  // given twice, the later value counts.
  return new Map(
    given.map(({ name, value }) => {
      if (!known.includes(name) || !/^\d+$/.test(value)) {
        throw new SiteError('errorinvalidparam', `The parameter ${name} is invalid.`);
      }
      return [name, Number(value)];
    }),
  );
}

function adoptFiles(call: Call, forum: Activity, post: Post, draft?: number): void {
  // No draft, or draft 0, leaves the files as they are. The post needs its number first, since
  // that is what its area is keyed by.
  if (draft) call.world.files.adoptDraft(call.person, draft, areaOf(forum, 'attachment', post.id));
}

/**
 * Checks the texts, takes the next number and records the activity, but does not put the post
 * anywhere: the caller has to add it to a discussion. Rights must be settled before, as the
 * progress is already noted here. Only the subject is escaped; the message is kept as given.
 */
function write(call: Call, forum: Activity, own: Pick<Post, 'parent' | 'subject' | 'message' | 'isPrivate'>): Post {
  if (!own.subject.trim() || !own.message.trim()) {
    throw new SiteError('erroremptymessage', 'Post message and subject must not be empty');
  }
  const time = call.world.now();
  const id = ++forums(call.world).lastPost;
  noteChange(call.world, forum, 'discussions');
  call.world.progress.fulfil(call.person, forum, 'submitted');
  return {
    ...own,
    id,
    authorId: call.person.id,
    subject: escaped(own.subject),
    created: time,
    modified: time,
    tags: [],
  };
}

define(
  'mod_forum_add_discussion',
  { forumid: int, subject: text, message: text, groupid: optional(int, 0), options: optional(options, []) },
  ({ forumid, subject, message, groupid, options: given }, call) => {
    const forum = openForum(call, forumid);
    const chosen = readOptions(given, 'discussionsubscribe', 'discussionpinned', 'attachmentsid');
    const { groups } = call.world.school.course(forum.courseId);
    // The first group the person belongs to, used when the caller names none. Someone without a
    // group falls back to everybody, which is then refused below if the forum has a group mode and
    // the person does not teach.
    const own = groups.find(({ members }) => members.has(call.person.id))?.id ?? EVERYBODY;
    const group = groupid || (forum.groupMode ? own : EVERYBODY);
    // A group named by the caller must be one of this course, for teachers too.
    if (group !== EVERYBODY && !groups.some(({ id }) => id === group)) {
      throw new SiteError('cannotcreatediscussion', 'Could not create new discussion in this group');
    }
    const forAll = group === EVERYBODY && !!forum.groupMode && !teaches(call, forum);
    if (forAll || !mayStart(call, forum, group)) {
      throw new SiteError('cannotcreatediscussion', 'Could not create new discussion');
    }
    const post = write(call, forum, { parent: 0, subject, message, isPrivate: false });
    adoptFiles(call, forum, post, chosen.get('attachmentsid'));
    const state = forums(call.world);
    const id = ++state.lastDiscussion;
    // Leaving out the subscription option subscribes the author; only an explicit 0 does not. A
    // wish to pin is dropped without an error when the person does not teach.
    state.discussions.push({
      id,
      forum,
      groupId: group,
      posts: [post],
      starredBy: new Set(),
      subscribers: new Set(chosen.get('discussionsubscribe') === 0 ? [] : [call.person.id]),
      pinned: chosen.get('discussionpinned') === 1 && teaches(call, forum),
      locked: false,
    });
    return { discussionid: id, warnings: [] };
  },
);

define(
  'mod_forum_add_discussion_post',
  { postid: int, subject: text, message: text, options: optional(options, []) },
  ({ postid, subject, message, options: given }, call) => {
    const { discussion, post: parent } = openPost(call, postid);
    const chosen = readOptions(given, 'private', 'attachmentsid');
    const isPrivate = chosen.get('private') === 1;
    // The question is about the parent: being able to see a post is not enough to answer it.
    if (!mayReply(call, discussion, parent)) {
      throw new SiteError('nopostforum', 'Sorry, you are not allowed to post to this forum');
    }
    if (isPrivate && !teaches(call, discussion.forum)) throw missingCapability('forum:postprivatereply');
    const post = write(call, discussion.forum, { parent: postid, subject, message, isPrivate });
    adoptFiles(call, discussion.forum, post, chosen.get('attachmentsid'));
    // Comes last, so an error while taking over the files leaves the discussion without the new
    // post.
    discussion.posts.push(post);
    return { postid: post.id, warnings: [] };
  },
);

define(
  'mod_forum_update_discussion_post',
  { postid: int, subject: optional(text, ''), message: optional(text, ''), options: optional(options, []) },
  ({ postid, subject, message, options: given }, call) => {
    const { discussion, post } = openPost(call, postid);
    const chosen = readOptions(given, 'attachmentsid');
    if (!mayEdit(call, discussion, post)) {
      throw new SiteError('cannotupdatepost', 'You can not update this post');
    }
    // An empty subject or message means no change, so neither can be blanked this way. The time of
    // change moves even if both are empty.
    if (subject) post.subject = escaped(subject);
    if (message) post.message = message;
    post.modified = call.world.now();
    adoptFiles(call, discussion.forum, post, chosen.get('attachmentsid'));
    noteChange(call.world, discussion.forum, 'discussions');
    return { status: true, warnings: [] };
  },
);

define('mod_forum_delete_post', { postid: int }, ({ postid }, call) => {
  const { discussion, post } = openPost(call, postid);
  if (!mayDelete(call, discussion, post)) throw new SiteError('cannotdeletepost', "You can't delete this post!");
  const { discussions } = forums(call.world);
  // Without its opening post a discussion has nothing to stand on, so it leaves the list as a
  // whole.
  if (!post.parent) discussions.splice(discussions.indexOf(discussion), 1);
  // One pass is enough because parents stand before their answers. If 4003 answers 4002 and 4002
  // is deleted, 4003 joins the set when the loop reaches it, and an answer to 4003 does so after
  // that.
  const gone = new Set([postid]);
  // Its answers go with it, and theirs.
  for (const { id, parent } of discussion.posts) if (gone.has(parent)) gone.add(id);
  // Arguments are worked out before the call, so the filter still sees the full list that splice
  // then empties and refills.
  discussion.posts.splice(0, Infinity, ...discussion.posts.filter(({ id }) => !gone.has(id)));
  noteChange(call.world, discussion.forum, 'discussions');
  return { status: true, warnings: [] };
});

define(
  'mod_forum_set_lock_state',
  { forumid: int, discussionid: int, targetstate: int },
  ({ forumid, discussionid, targetstate }, call) => {
    const discussion = openDiscussion(call, discussionid);
    // Both numbers come from the caller and have to agree. Opening the forum also applies its own
    // checks.
    if (openForum(call, forumid) !== discussion.forum) throw new SiteError('invalidforumid', 'Forum ID was incorrect');
    if (!teaches(call, discussion.forum)) throw missingCapability('forum:managediscussions');
    // The caller says what it sees: an unlocked discussion (0) is locked, and the reverse.
    discussion.locked = targetstate === 0;
    return stateRecord(call, discussion);
  },
);

define('mod_forum_set_pin_state', { discussionid: int, targetstate: int }, ({ discussionid, targetstate }, call) => {
  const discussion = openDiscussion(call, discussionid);
  if (!teaches(call, discussion.forum)) throw missingCapability('forum:pindiscussions');
  // Here 1 is the wanted state and any other number unpins, unlike the lock above, where the
  // number tells the present state.
  discussion.pinned = targetstate === 1;
  return stateRecord(call, discussion);
});

define(
  'mod_forum_toggle_favourite_state',
  { discussionid: int, targetstate: bool },
  ({ discussionid, targetstate }, call) => {
    const discussion = openDiscussion(call, discussionid);
    // A set, so starring twice or removing a star that is not there changes nothing.
    if (targetstate) discussion.starredBy.add(call.person.id);
    else discussion.starredBy.delete(call.person.id);
    return stateRecord(call, discussion);
  },
);

defineView('mod_forum_view_forum', 'forum', 'forumid');

define('mod_forum_view_forum_discussion', { discussionid: int }, ({ discussionid }, call) => {
  const discussion = openDiscussion(call, discussionid);
  // Listing posts does not mark them as read; this call does, and only for what the person can see
  // now.
  readAll(call, visiblePosts(call, discussion));
  return viewed(call, discussion.forum);
});

defineTagArea('mod_forum', 'forum_posts', (call, tag) =>
  forums(call.world).discussions.flatMap((discussion) => {
    const { world, person } = call;
    // The search runs over all forums, so what is closed to the person is passed over with an
    // empty list. Opening each discussion with openDiscussion would instead end the whole search
    // at the first refusal.
    if (!world.school.mayOpen(person, discussion.forum) || !maySee(call, discussion)) return [];
    return visiblePosts(call, discussion)
      .filter(({ tags }) => tags.includes(tag))
      .map((post) => {
        const author = world.accounts.byId(post.authorId)!;
        return {
          heading: show(call, post.subject),
          url: `${call.root}/mod/forum/discuss.php?d=${discussion.id}#p${post.id}`,
          detail: discussion.forum.name,
          picture: pictureUrl(call, author),
        };
      });
  }),
);
