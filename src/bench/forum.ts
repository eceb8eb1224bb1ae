/*
 * Measures a long forum discussion in two ways: how fast it opens, and how smoothly it scrolls.
 * Both benchmarks begin with prepare, which signs in, chooses the nested order and opens the page
 * once, so that later openings can be served from the device. Opening is compared with a component
 * that draws only the texts of the same posts. Scrolling is compared with itself, as the second
 * pass over a drawn discussion shows what is not due to drawing.
 */
import { Component, input } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonModForumDiscussionPage } from '@/features/forum/pages/discussion/discussion';
import { AddonModForum } from '@/features/forum/services/forum';
import type { AddonModForumPost, AddonModForumRecord } from '@/features/forum/services/forum-records';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { Benchmark, compare } from './benchmark';
import { clear, countLongFrames, nextFrame, show } from './screen';

const LIBRARY = 90;
/** The forum that holds the long discussion. */
const SHELF = 9002;
const POSTS = 500;

/** The texts of the posts, and nothing else. */
@Component({
  selector: 'app-bench-posts',
  imports: [CoreFormatTextDirective],
  template: `
    @for (post of posts(); track post.id) {
      <core-format-text
        component="mod_forum"
        contextLevel="module"
        [text]="post.message"
        [componentId]="forum().cmid"
        [contextInstanceId]="forum().cmid"
        [courseId]="forum().course"
      />
    }
  `,
})
class Texts {
  readonly posts = input.required<AddonModForumPost[]>();
  readonly forum = input.required<AddonModForumRecord>();
}

/**
 * The count must be exact: before the posts are drawn there are fewer elements, and a text that is
 * still hidden is left out.
 */
const hasAllTexts = (): boolean => document.querySelectorAll('app-bench-posts > :not(.opacity-hide)').length === POSTS;

/** A long discussion is drawn as far as the reader sees, and some more. */
function isScreenFull(): boolean {
  const texts = [...document.querySelectorAll('addon-mod-forum-post .body > core-format-text')];
  const last = texts.at(-1)?.getBoundingClientRect();
  // The last text drawn so far must begin below the window, and none may be hidden. With nothing
  // drawn there is no last text, and the answer is false.
  return !!last && last.top > innerHeight && texts.every((text) => !text.classList.contains('opacity-hide'));
}

/** Signs in who may read the long discussion, and gives what its page is opened with. */
async function prepare(url: string) {
  const { token, privateToken } = await CoreSites.instance.getUserToken(url, 'archivist', 'school');
  await CoreSites.instance.getSite(await CoreSites.instance.newSite(url, token, privateToken));
  // Set before the page is opened for the first time. It needs the current site, which is there
  // only after signing in.
  await CoreSites.instance.getCurrentSite()!.setLocalSiteConfig('AddonModForumDiscussionSort', 'nested');
  const forum = await AddonModForum.instance.getForum(LIBRARY, SHELF);
  const [{ discussion }] = (await AddonModForum.instance.getDiscussions(forum)).discussions;
  const inputs = { discussionId: discussion, courseId: LIBRARY, cmId: SHELF };
  // What is read once is on the device.
  await show(AddonModForumDiscussionPage, inputs, isScreenFull);
  clear();
  return { forum, inputs };
}

export const benchmarks: Benchmark[] = [
  {
    name: `opening a discussion of ${POSTS} posts, nested, from the device, until the screen is full, against showing only all their texts`,
    atMost: 1.5,
    measure: async ({ site }) => {
      const { forum, inputs } = await prepare(site);
      // Read while still online and outside the measured time, so the reference has its posts at
      // hand and pays for drawing alone.
      const { posts } = await AddonModForum.instance.getDiscussionPosts(inputs.discussionId, forum);
      // Only after prepare, which needs the network to sign in and to read the discussion for the
      // first time.
      CoreApp.instance.setForceOffline(true);
      const ratio = await compare(
        () => show(AddonModForumDiscussionPage, inputs, isScreenFull),
        () => show(Texts, { posts, forum }, hasAllTexts),
        10,
        async () => clear(),
      );
      clear();
      CoreApp.instance.setForceOffline(false);
      return ratio;
    },
  },
  {
    name: `long frames while a discussion of ${POSTS} posts is scrolled to its end, beyond those of scrolling it again`,
    atMost: 2,
    measure: async ({ site }) => {
      const { inputs } = await prepare(site);
      const counts: number[] = [];
      while (counts.length < 3) {
        await show(AddonModForumDiscussionPage, inputs, isScreenFull);
        // The first pass draws the posts that were not needed for a full screen. With 7 long
        // frames in it and 3 in the second pass, 4 are counted; with 2 and 3 the difference is
        // negative and counts as 0.
        const long = await scrollToEnd();
        // All is drawn now: what is long the second time is so for other reasons.
        counts.push(Math.max(0, long - (await scrollToEnd())));
        clear();
      }
      // The smallest of three rounds, since a disturbance from elsewhere can only add long frames.
      return Math.min(...counts);
    },
  },
];

/** Scrolls as fast as a thumb does. */
async function scrollToEnd(): Promise<number> {
  const content = document.querySelector<HTMLIonContentElement>('page-addon-mod-forum-discussion ion-content')!;
  const scroller = await content.getScrollElement();
  // The second pass starts where the first one ended, so it has to go back to the top. The frame
  // awaited next keeps that jump out of the count.
  scroller.scrollTop = 0;
  await nextFrame();
  let still = 0;
  let before = -1;
  const long = await countLongFrames(() => {
    // At the end the browser limits scrollTop, so the position stays the same. The callback asks
    // to stop after eleven such calls in a row, which leaves time for further posts to be drawn
    // and the page to grow. Starting from -1 makes the first call count as movement.
    still = scroller.scrollTop === before ? still + 1 : 0;
    before = scroller.scrollTop;
    scroller.scrollTop += 100;
    return still > 10;
  });
  // A pass that stopped too early would have few long frames and look like a good result.
  if (document.querySelectorAll('addon-mod-forum-post').length !== POSTS) {
    throw new Error('The end of the discussion was not reached');
  }
  return long;
}
