/*
 * Lists, adds and deletes the comments on an entry. An entry is found by its place, a key made of
 * context, component, item and area, and its first comments are made up from the item number when
 * somebody first asks for them. From then on the stored list is what counts, and adding and
 * deleting change it directly. Deleting knows only the id of a comment and therefore searches the
 * lists stored so far.
 */
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, list, oneOf, optional, record, text, word } from '../schema.ts';
import type { Values } from '../schema.ts';
import { escapeHtml } from '../pages/page.ts';
import { fullName } from '../school/people.ts';
import { memory } from '../world.ts';
import { pictureUrl } from './webservice.ts';

interface Comment {
  id: number;
  userId: number;
  content: string;
  created: number;
}

const PAGE_SIZE = 15;

/** By the place of the comments. The higher the number of an entry, the more there is to say about it. */
const comments = memory(() => new Map<string, Comment[]>());

const item = {
  contextlevel: oneOf('module', 'course', 'user'),
  instanceid: int,
  component: word,
  itemid: int,
  area: optional(text, ''),
};

type Item = Values<typeof item>;

/** The comments of an entry, the latest first, for who may read it. */
function commentsOf({ world, person }: Call, { contextlevel, instanceid, component, itemid, area }: Item): Comment[] {
  // Access is checked before the list is looked up or made, so a refused request leaves nothing
  // behind.
  if (contextlevel === 'module') world.school.open(person, instanceid);
  else if (contextlevel === 'course') world.school.enter(person, instanceid);
  else if (!world.accounts.byId(instanceid)) throw new SiteError('invaliduser', 'Invalid user');

  const place = [contextlevel, instanceid, component, itemid, area].join(' ');
  const written = comments(world);
  let own = written.get(place);
  if (!own) {
    // Entry 23 gets 3 comments with the ids 2300 to 2302, written 1, 2 and 3 hours before the
    // birth of the world, so the latest comes first. Entry 40 gets none.
    own = Array.from({ length: itemid % 20 }, (_, index) => ({
      id: itemid * 100 + index,
      userId: 5 + index,
      content: `<p>What a ${index % 2 ? 'fine' : 'windy'} day that was.</p>`,
      created: world.birth - (index + 1) * 3600,
    }));
    // Once stored, the list isn't made again, even if it becomes empty, so deleted comments stay
    // away.
    written.set(place, own);
  }
  return own;
}

function commentRecord(call: Call, comment: Comment) {
  // If the writer has no account, the caller stands in, so that the record has an author.
  const author = call.world.accounts.byId(comment.userId) ?? call.person;
  return {
    id: comment.id,
    content: comment.content,
    format: 1,
    timecreated: comment.created,
    userid: author.id,
    fullname: fullName(author),
    avatar: `<img src="${pictureUrl(call, author)}" alt="">`,
    profileurl: `${call.root}/user/profile.php?id=${author.id}`,
    delete: author.id === call.person.id || call.person.manager,
  };
}

define('core_comment_get_comments', { ...item, page: optional(int, 0) }, ({ page, ...wanted }, call) => {
  // Page 1 holds the entries 15 to 29; a page past the end is empty. The count covers the whole
  // list.
  const all = commentsOf(call, wanted);
  return {
    comments: all.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map((comment) => commentRecord(call, comment)),
    count: all.length,
    perpage: PAGE_SIZE,
    canpost: true,
    warnings: [],
  };
});

/**
 * Starts above the ids made up for entries with numbers below 100,000, so new comments don't clash
 * with those.
 */
const lastComment = memory(() => ({ id: 10_000_000 }));

define(
  'core_comment_add_comments',
  { comments: list(record({ ...item, content: text })) },
  ({ comments: given }, call) =>
    given.map(({ content, ...place }) => {
      if (!content.trim()) throw new SiteError('invalidcomment', 'The comment is empty');
      // Comments are plain text; the site shows them as HTML.
      const html = escapeHtml(content).replaceAll('\n', '<br>');
      const id = ++lastComment(call.world).id;
      const comment = { id, userId: call.person.id, content: `<p>${html}</p>`, created: call.world.now() };
      // Goes to the front to keep the latest first. The list returned is the stored one, so
      // nothing needs writing back.
      commentsOf(call, place).unshift(comment);
      return commentRecord(call, comment);
    }),
);

define('core_comment_delete_comments', { comments: list(int) }, ({ comments: ids }, call) => {
  const lists = [...comments(call.world).values()];
  // The answer holds only warnings: a deleted comment adds nothing, and one failing id doesn't
  // stop the rest. An id given twice is deleted the first time and not found the second.
  return ids.flatMap((id) => {
    const own = lists.find((one) => one.some((comment) => comment.id === id));
    const index = own?.findIndex((comment) => comment.id === id) ?? -1;
    const warn = (warningcode: string, message: string) => [{ item: 'comment', itemid: id, warningcode, message }];
    if (!own) return warn('commentnotfound', 'This comment doesn’t exist');
    if (own[index].userId !== call.person.id && !call.person.manager) {
      return warn('nopermissiontodelentry', 'You can’t delete comments of others');
    }
    own.splice(index, 1);
    return [];
  });
});
