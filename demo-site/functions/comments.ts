import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import { int, oneOf, optional, text, word } from '../schema.ts';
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

define(
  'core_comment_get_comments',
  {
    contextlevel: oneOf('module', 'user'),
    instanceid: int,
    component: word,
    itemid: int,
    area: optional(text, ''),
    page: optional(int, 0),
  },
  ({ contextlevel, instanceid, component, itemid, area, page }, call) => {
    const { world, person } = call;
    if (contextlevel === 'module') world.school.open(person, instanceid);
    else if (!world.accounts.byId(instanceid)) throw new SiteError('invaliduser', 'Invalid user');

    const place = [contextlevel, instanceid, component, itemid, area].join(' ');
    const written = comments(world);
    if (!written.has(place)) {
      const first = Array.from({ length: itemid % 20 }, (_, index) => ({
        id: itemid * 100 + index,
        userId: 5 + index,
        content: `<p>What a ${index % 2 ? 'fine' : 'windy'} day that was.</p>`,
        created: world.birth - (index + 1) * 3600,
      }));
      written.set(place, first);
    }
    const all = written.get(place) ?? [];
    return {
      comments: all.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map((comment) => {
        const author = world.accounts.byId(comment.userId) ?? person;
        return {
          id: comment.id,
          content: comment.content,
          format: 1,
          timecreated: comment.created,
          userid: author.id,
          fullname: fullName(author),
          avatar: `<img src="${pictureUrl(call, author)}" alt="">`,
          profileurl: `${call.root}/user/profile.php?id=${author.id}`,
          delete: author.id === person.id,
        };
      }),
      count: all.length,
      perpage: PAGE_SIZE,
      canpost: true,
      warnings: [],
    };
  },
);
