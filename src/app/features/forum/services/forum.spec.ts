/*
 * Runs the forum feature against a demo site that can lose, refuse or delay its answers on
 * request. A test of the first suite signs in and reads a forum, mostly through `open`, and the
 * helpers work with the `demo` and `forum` that this sets. Writing goes through the outbox and is
 * sent at once by `post`; `readPosts` and `readList` drop the cache before they read, so that the
 * tests compare with what the site holds. Some tests drive the real pages instead. The last suite
 * arranges a few made posts and needs no forum.
 */
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { CoreFilepool } from '@/services/filepool';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreApp, CoreFile, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually, found } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonModForumDiscussionPage } from '../pages/discussion/discussion';
import { AddonModForumNewDiscussionPage } from '../pages/new-discussion/new-discussion';
import { changeDiscussion } from './discussion-state';
import { AddonModForum } from './forum';
import { downloadForum, getDownloadSize, readWhatWritersNeed } from './forum-download';
import { AddonModForumHelper } from './forum-helper';
import {
  AddonModForumOffline,
  FORUM_OUTBOX,
  discussionChange,
  editChange,
  replyChange,
  writtenIn,
} from './forum-offline';
import type { AddonModForumPost, AddonModForumRecord } from './forum-records';
import { AddonModForumSync } from './forum-sync';
import { versionOf } from './post-versions';
import { AddonModForumReplyForm } from './reply-form';

const COURSE = 20;
const TALK = 2100;
/**
 * The tests also use `BLUE_BOAT + 1` as a second group, so both numbers have to fit the groups of
 * the demo site.
 */
const BLUE_BOAT = 200;

describe('a forum', () => {
  setUpClient();

  // Both are set anew by each test. Nothing may read them before the test has signed in.
  let demo: DemoSite;
  let forum: AddonModForumRecord;

  // The forum is read from the current site, so the sign-in has to come first.
  async function open(username?: string, cmId = TALK): Promise<void> {
    demo = demoSite();
    await signIn(demo, username);
    forum = await AddonModForum.instance.getForum(COURSE, cmId);
  }

  // A function and not a constant, because `forum` has no value yet when the suite is set up.
  const place = () => ({ forumId: forum.id, cmId: forum.cmid, courseId: COURSE });

  // Without dropping the cache, a test could compare with an answer from before its own change.
  // The records stay readable when the network is off, which the test about the upgrade relies on.
  const readPosts = async (discussionId: number): Promise<AddonModForumPost[]> => {
    await CoreSites.instance.getCurrentSite()?.invalidateWsCache();
    return (await AddonModForum.instance.getDiscussionPosts(discussionId, forum)).posts;
  };

  const readList = async () => {
    await CoreSites.instance.getCurrentSite()?.invalidateWsCache();
    return (await AddonModForum.instance.getDiscussions(forum, 3)).discussions;
  };

  /** What the user wrote, with the network as it is. */
  async function post(change: ReturnType<typeof replyChange>) {
    // Gives undefined when the change has reached the site. Otherwise it gives the entry that
    // still waits, with `maybeSent` when its fate is unknown or `refusal` when the site said no.
    await FORUM_OUTBOX.put(change);
    return AddonModForumSync.instance.sendNow(change);
  }

  // The first post is found by its missing parent, 0 in the records, and not by its place in the
  // list.
  async function firstDiscussion(): Promise<{ discussionId: number; first: AddonModForumPost }> {
    const [{ discussion }] = (await AddonModForum.instance.getDiscussions(forum)).discussions;
    const posts = await readPosts(discussion);
    return { discussionId: discussion, first: posts.find(({ parentid }) => !parentid)! };
  }

  /** Opens a page of the forum. Gives a function that waits for something in it. */
  function openPage(component: Type<unknown>, params: object = {}) {
    const { componentRef, nativeElement } = TestBed.createComponent(component);
    // `params` come last, so a test can add inputs to those of the forum or replace them.
    for (const [name, value] of Object.entries({ ...place(), ...params })) {
      componentRef.setInput(name, value);
    }
    return (selector: string) => found(() => (nativeElement as HTMLElement).querySelector<HTMLElement>(selector));
  }

  // The subject holds characters that mean something in HTML, so that a test can see them come
  // back escaped.
  const replyTo = (discussionId: number, postId: number, message: string) =>
    replyChange({ ...place(), discussionId, postId, subject: 'Re: <this> & that', message, isPrivate: false });

  it('sends a reply once, also when the answer of the site got lost', async () => {
    await open();
    const { discussionId, first } = await firstDiscussion();
    const message = '<p>A shell, <b>and</b> a sock.</p>';
    // With `lost`, the site carries out the request and the app never hears of it. The app has to
    // look at the posts to find out that the reply is there.
    await demo.control({ faults: [{ kind: 'lost', function: 'mod_forum_add_discussion_post' }] });
    expect(await post(replyTo(discussionId, first.id, message))).toBe(undefined);

    const mine = (await readPosts(discussionId)).filter((one) => one.message === message);
    // The list has to match in length too, so a reply that was posted twice would fail here.
    expect(mine).toMatchObject([{ parentid: first.id, subject: 'Re: &lt;this&gt; &amp; that' }]);
    expect(await AddonModForumOffline.instance.getAll(forum.id)).toEqual([]);
  });

  it('a post that may have arrived and is written anew stands there once, with the new words', async () => {
    await open();
    const { discussionId, first } = await firstDiscussion();
    // The fixed `timecreated` makes the discussion of the second `write` the same one as that of
    // the first. With another time it would be a new discussion beside the old one.
    const started = { ...place(), timecreated: 5, groupId: 0, subscribe: true, pin: false };
    const isMine = ({ subject }: { subject: string }) => /A (crab|lobster)/.test(subject);
    const write = async (message: string) => [
      await post(
        replyChange({ ...place(), discussionId, postId: first.id, subject: message, message, isPrivate: false }),
      ),
      await post(discussionChange({ ...started, subject: message, message })),
    ];
    // The writes arrive without an answer, and while the posts can't be read the app can't check
    // that. So both changes stay in the outbox as `maybeSent`, where a lost answer alone would
    // have been cleared up at once.
    await demo.control({
      faults: [
        { kind: 'lost', function: 'mod_forum_add_discussion_post' },
        { kind: 'refuse', function: 'mod_forum_get_discussion_posts', times: 99 },
        { kind: 'lost', function: 'mod_forum_add_discussion' },
      ],
    });
    expect(await write('A crab')).toMatchObject([{ maybeSent: true }, { maybeSent: true }]);
    await demo.control({ clearFaults: true });
    // Now the app can look again. It has to find the crab on the site and see that the lobster
    // takes its place.
    expect(await write('A lobster')).toEqual([undefined, undefined]);
    // `isMine` fits the old and the new words, so a crab left beside the lobster would make the
    // list too long.
    expect((await readPosts(discussionId)).filter(isMine)).toMatchObject([{ subject: 'A lobster' }]);
    expect((await readList()).filter(isMine)).toMatchObject([{ subject: 'A lobster' }]);
  });

  it('a text that is given up is nowhere, also when only its answer was lost', async () => {
    await open();
    const { discussionId, first } = await firstDiscussion();
    const reply = replyTo(discussionId, first.id, 'You are all wrong');
    const text = { subject: 'You are all wrong', message: 'You are all wrong' };
    const discussion = discussionChange({
      ...place(),
      ...text,
      timecreated: 5,
      groupId: 0,
      subscribe: true,
      pin: false,
    });
    // The refusal has to last beyond the sending, because the first `discard` must meet it as
    // well. It ends with `clearFaults`.
    await demo.control({
      faults: [
        { kind: 'lost', function: 'mod_forum_add_discussion_post' },
        { kind: 'refuse', function: 'mod_forum_get_discussion_posts', times: 0 },
        { kind: 'lost', function: 'mod_forum_add_discussion' },
      ],
    });
    expect([await post(reply), await post(discussion)]).toMatchObject([{ maybeSent: true }, { maybeSent: true }]);
    // Nobody can tell now whether others read it.
    await expect(AddonModForumSync.instance.discard(String(reply.item), reply.key!)).rejects.toThrow();
    await demo.control({ clearFaults: true });
    // The same call that failed before now succeeds: with the posts readable again, what did
    // arrive can be found and taken away before the entry is dropped.
    await AddonModForumSync.instance.discard(String(reply.item), reply.key!);
    await AddonModForumSync.instance.discard(String(discussion.item), discussion.key!);
    expect((await readPosts(discussionId)).filter(({ message }) => /wrong/.test(message))).toEqual([]);
    expect((await readList()).filter(({ subject }) => /wrong/.test(subject))).toEqual([]);
    expect(await AddonModForumOffline.instance.getAll(forum.id)).toEqual([]);
  });

  it('a reply that becomes private leaves nothing for the others, also when nobody knows whether it arrived', async () => {
    await open('teacher');
    const { discussionId, first } = await firstDiscussion();
    // Both calls answer the same post, so the second text is a new version of the first and not
    // another reply.
    const write = (message: string, isPrivate: boolean) =>
      post(replyChange({ ...place(), discussionId, postId: first.id, subject: 'Re:', message, isPrivate }));
    await demo.control({
      faults: [
        { kind: 'lost', function: 'mod_forum_add_discussion_post' },
        { kind: 'refuse', function: 'mod_forum_get_discussion_posts', times: 99 },
      ],
    });
    // The public reply is on the site by now, though the app doesn't know. Making it private has
    // to remove what others could read.
    expect(await write('Well done', false)).toMatchObject({ maybeSent: true });
    await demo.control({ clearFaults: true });
    expect(await write('You failed', true)).toBe(undefined);
    // Looking for both texts shows that the public one is gone, and not just that a private one
    // has been added.
    const mine = (await readPosts(discussionId)).filter(({ message }) => /Well done|You failed/.test(message));
    expect(mine).toMatchObject([{ message: 'You failed', isprivatereply: true }]);
  });

  it('a private reply that comes back after the app was closed is still private', async () => {
    await open('teacher');
    const { discussionId, first } = await firstDiscussion();
    // Each call builds a new form, as after a restart. What it shows can't come from the memory of
    // an earlier form, just from what was kept on the device.
    const openForm = async () => {
      const form = TestBed.runInInjectionContext(() => new AddonModForumReplyForm());
      await form.showReplyForm(first, { ...place(), discussionId });
      return form;
    };
    (await openForm()).changePrivacy(true);
    // `changePrivacy` gives nothing to wait for, so forms are opened until one of them finds the
    // kept choice. The same goes for `discard` below, which has to clear the privacy along with
    // the text.
    await eventually(async () => expect((await openForm()).replyData().isprivatereply).toBe(true));
    (await openForm()).discard();
    await eventually(async () => expect((await openForm()).replyData().isprivatereply).toBe(false));
  });

  it('says so when a reply that somebody wants to change is posted just then', async () => {
    await open();
    const { discussionId, first } = await firstDiscussion();
    // The delay leaves time to open the form while the reply is on its way.
    await demo.control({ faults: [{ kind: 'slow', function: 'mod_forum_add_discussion_post', delay: 1000 }] });
    // Not awaited here: the rest of the test has to happen before the site answers.
    const sending = post(replyTo(discussionId, first.id, '<p>A crab.</p>'));
    // An entry is marked `maybeSent` as soon as its request is under way, before anybody knows how
    // it ends. Opening the form earlier would find a reply that can still be changed.
    const [waiting] = await eventually(async () => {
      const entries = await AddonModForumOffline.instance.getPosts(forum.id, discussionId);
      expect(entries).toMatchObject([{ maybeSent: true }]);
      return entries;
    });
    const form = TestBed.runInInjectionContext(() => new AddonModForumReplyForm());
    await form.editReply(Number(waiting.key), { ...place(), discussionId });
    await expect.element(page.getByText('This post has already been sent.')).toBeVisible();
    // Waiting for the reply at the end shows that it arrived, and keeps it from running on into
    // the next test.
    expect(await sending).toBe(undefined);
  });

  it('a discussion for one group is still for that group after the app was closed', async () => {
    await open('teacher');
    // Ionic's fields report a change through an event of their own with the value in `detail`, so
    // the test sends that event instead of typing.
    const tell = (field: HTMLElement, name: string, value: unknown) =>
      field.dispatchEvent(new CustomEvent(name, { detail: { value } }));
    const find = openPage(AddonModForumNewDiscussionPage);
    tell(await find('ion-input'), 'ionInput', 'Life jackets');
    // The group can be chosen in the part of the form that this click opens, so the select is
    // looked for after it.
    (await find('.divider')).click();
    tell(await find('ion-select'), 'ionChange', BLUE_BOAT);
    const kept = () =>
      CoreSites.instance.getCurrentSite()?.getLocalSiteConfig(`AddonModForumNewDiscussion:${forum.id}:`);
    // The draft is kept a while after the event. The second page must not open before the group is
    // in it, or it would start from an older draft.
    await eventually(async () => expect(await kept()).toContain(BLUE_BOAT));

    // A second page with the same inputs stands for the app after a restart.
    const findAgain = openPage(AddonModForumNewDiscussionPage);
    (await findAgain('.divider')).click();
    expect(await findAgain('ion-select')).toHaveProperty('value', BLUE_BOAT);
    expect(await findAgain('ion-input')).toHaveProperty('value', 'Life jackets');
  });

  // In the first row the student writes for group 201, and the new attempt must ask for 201 again,
  // not for a group the student is in. In the second, 98765 is refused before 200 has its turn,
  // and the new attempt has to go to 200 alone.
  it.each([
    ['for a group that its author has left since never goes to another one', 'student', undefined, BLUE_BOAT + 1],
    ['for all groups reaches the others when one is gone', 'teacher', [98765, BLUE_BOAT], BLUE_BOAT],
  ])('a discussion %s', async (_, username, groupIds, wanted) => {
    await open(username);
    const text = { timecreated: 9, subject: 'Paint', message: '<p>We need some.</p>' };
    // `groupId` is 201 in both rows. Where `groupIds` is given, that list decides, which is why
    // the second row never expects 201.
    const own = { groupId: BLUE_BOAT + 1, groupIds, subscribe: true, pin: false };
    expect(await post(discussionChange({ ...place(), ...text, ...own }))).toHaveProperty('refusal');

    const find = openPage(AddonModForumNewDiscussionPage, { timeCreated: 9 });
    (await find('.divider')).click();
    await find('ion-select');
    // The refused attempt has made requests too. Forgetting them leaves those that the button of
    // the page causes.
    await demo.control({ clearRequests: true });
    (await find('ion-card + .core-actions ion-button:last-child')).click();
    const groups = async () =>
      (await demo.requests())
        .flatMap(({ functions }) => functions)
        .filter(({ name }) => name === 'mod_forum_add_discussion')
        .map(({ args }) => (args as { groupid: string }).groupid);
    await eventually(async () => expect(await groups()).toEqual([String(wanted)]));
  });

  it('keeps what the site refuses, and sends it again only when the user wants that', async () => {
    await open();
    // A learner can't answer in a locked discussion, which gives a refusal by the site itself and
    // not by a fault.
    const locked = (await readList()).find(({ locked }) => locked)!;
    const [{ id }] = await readPosts(locked.discussion);
    const waiting = await post(replyTo(locked.discussion, id, '<p>Is it still there?</p>'));
    expect(waiting?.refusal).toContain('not allowed');

    await demo.control({ clearRequests: true });
    await AddonModForumSync.instance.syncForum(forum.id);
    // An entry with a refusal is passed over by the sync without a single request. Trying it again
    // would bring the same refusal each time.
    expect(await demo.requests()).toEqual([]);
    const [kept] = await AddonModForumOffline.instance.getPosts(forum.id, locked.discussion);
    expect(writtenIn(kept.data).message).toBe('<p>Is it still there?</p>');
  });

  it.each([
    ['lost', true],
    ['refuse', false],
  ] as const)('knows whether a discussion is pinned when the site’s answer is: %s', async (kind, works) => {
    await open('teacher');
    const { discussionId } = await firstDiscussion();
    // The opposite of the present state, so that a change that worked can be told from one that
    // didn't.
    const pinned = !(await readList()).find(({ discussion }) => discussion === discussionId)!.pinned;
    await demo.control({ faults: [{ kind, function: 'mod_forum_set_pin_state', times: 5 }] });
    expect(await changeDiscussion(forum, discussionId, { pinned })).toBe(works);
    // If the discussion wasn't pinned, `pinned` is true: after a lost answer `true === true`
    // expects it pinned, and after a refusal `true === false` expects it as it was.
    expect((await readList()).find(({ discussion }) => discussion === discussionId)!.pinned).toBe(pinned === works);
  });

  it('shows what the user wrote in a discussion of which nothing else is left', async () => {
    await open();
    // The site has no such discussion, so the reply stays on the device. The page then has no post
    // of the site to show and must build its view from the reply.
    await post(replyTo(987654, 1, '<p>Is it still there?</p>'));
    const find = openPage(AddonModForumDiscussionPage, { discussionId: 987654 });
    expect((await find('addon-mod-forum-post core-format-text p')).textContent).toBe('Is it still there?');
  });

  it('posts to each of the groups once, also when the connection breaks in between', async () => {
    await open('teacher');
    const groupIds = [BLUE_BOAT, BLUE_BOAT + 1];
    const text = { subject: 'Life jackets', message: '<p>Wear them.</p>' };
    const own = { timecreated: 5, groupId: -1, groupIds, subscribe: true, pin: true };
    const change = discussionChange({ ...place(), ...text, ...own });
    // `skip: 1` lets the request for group 200 pass and loses the answer for group 201. Starting
    // over for both would post twice to 200.
    await demo.control({ faults: [{ kind: 'lost', function: 'mod_forum_add_discussion', skip: 1 }] });
    expect(await post(change)).toBe(undefined);

    const groups = (await readList()).filter(({ subject }) => subject === 'Life jackets');
    // The pairs are sorted as text, "200,true" before "201,true", which is the order of
    // `groupIds`. A group that got the discussion twice would add a pair.
    expect(groups.map(({ groupid, pinned }) => [groupid, pinned]).sort()).toEqual(groupIds.map((id) => [id, true]));
  });

  it('leaves a discussion to the groups that have it when the user gives up the rest', async () => {
    await open('teacher');
    const text = { subject: 'Life jackets', message: '<p>Wear them.</p>' };
    // The group that exists comes first, so the discussion is already there when 98765 is refused.
    const own = { timecreated: 5, groupId: -1, groupIds: [BLUE_BOAT, 98765], subscribe: true, pin: false };
    const change = discussionChange({ ...place(), ...text, ...own });
    expect(await post(change)).toMatchObject({ refusal: expect.any(String) });
    // Giving up ends the wait for the rest. Unlike with a text whose answer was lost, what group
    // 200 has is left alone.
    await AddonModForumSync.instance.discard(String(change.item), change.key!);
    const left = (await readList()).filter(({ subject }) => subject === 'Life jackets');
    expect(left.map(({ groupid }) => groupid)).toEqual([BLUE_BOAT]);
    expect(await AddonModForumOffline.instance.getAll(forum.id)).toEqual([]);
  });

  it('goes on with the groups that still lack a discussion, also after a change to it', async () => {
    await open('teacher');
    const text = { timecreated: 9, subject: 'Life jackets', message: '<p>Wear them.</p>' };
    // The list names the groups that still lack the discussion. Changing the text must not make it
    // longer again, or groups that have the discussion would get it twice.
    const own = { groupId: BLUE_BOAT, groupIds: [BLUE_BOAT], subscribe: true, pin: false };
    // Put into the outbox without sending, so that the page finds it waiting.
    await FORUM_OUTBOX.put(discussionChange({ ...place(), ...text, ...own }));

    const find = openPage(AddonModForumNewDiscussionPage, { timeCreated: 9 });
    const subject = await find('ion-input');
    // Offline from here on: the page could still load with the network, but the changed discussion
    // has to stay in the outbox to be looked at.
    CoreApp.instance.setForceOffline(true);
    subject.dispatchEvent(new CustomEvent('ionInput', { detail: { value: 'Whistles' } }));
    (await find('.core-actions ion-button:last-child:not([disabled])')).click();
    await eventually(async () => {
      const [{ data }] = await AddonModForumOffline.instance.getNewDiscussions(forum.id);
      expect(data.discussion).toMatchObject({ subject: 'Whistles', groupIds: [BLUE_BOAT] });
    });
  });

  it('lets a learner begin a discussion while the site is silent', async () => {
    await open();
    // Fills the cache with what the form asks for. Dropping the cache next makes the app turn to
    // the silent site first, so the form appears just if it falls back on the older answers.
    await readWhatWritersNeed(forum);
    await CoreSites.instance.getCurrentSite()?.invalidateWsCache();
    // The app waits longer for the site than this test for the form.
    await demo.control({ faults: [{ kind: 'silence', times: 0 }] });
    await openPage(AddonModForumNewDiscussionPage)('ion-input');
  });

  it('keeps the files of a discussion written without a network until they are on the site', async () => {
    await open('teacher');
    // The file has to be attached while nothing can be sent, so that it must be kept with the
    // change until the sync further down.
    CoreApp.instance.setForceOffline(true);
    const file = await CoreFile.instance.writeFile('tmp/shell.txt', 'A shell');
    const text = { subject: 'With a file', message: '<p>See below.</p>' };
    const own = { timecreated: 7, groupId: -1, subscribe: true, pin: false };
    await post(discussionChange({ ...place(), ...text, ...own }, [file]));
    CoreApp.instance.setForceOffline(false);
    await AddonModForumSync.instance.syncAll();

    // Pinned discussions are left out, because they can stand before the new one.
    const [newest] = (await readList()).filter(({ pinned }) => !pinned);
    expect(newest.subject).toBe('With a file');
    const [{ attachments }] = await readPosts(newest.discussion);
    expect(attachments).toMatchObject([{ filename: 'shell.txt' }]);
  });

  it('changes a post without harm to its languages and pictures', async () => {
    await open('teacher');
    const { first } = await firstDiscussion();
    const languages =
      '<p><span lang="en" class="multilang">Sea</span><span lang="de" class="multilang">Meer</span></p>';
    // The text to edit has both languages and working addresses of its pictures. A text made for
    // reading would lose a language when it is saved.
    const { message } = await AddonModForum.instance.getPostToEdit(first.id);
    expect(message).toContain('pluginfile.php');
    await AddonModForum.instance.updatePost(first.id, 'New', languages + message);

    const site = CoreSites.instance.getCurrentSite()!;
    // Asks for the text as it is stored: no filter that picks a language, no rewritten addresses
    // and no answer from the cache.
    const raw = { filter: false, rewriteurls: false, getFromCache: false };
    const read = await site.read<{ post: { message: string } }>(
      'mod_forum_get_discussion_post',
      { postid: first.id },
      raw,
    );
    expect(read.post.message).toContain(languages);
    // The address from the edited text has to go back as the placeholder that Moodle stores. The
    // full address would tie the picture to one place.
    expect(read.post.message).toContain('src="@@PLUGINFILE@@/low-tide.png"');
  });

  describe('a changed post', () => {
    let discussionId: number;
    let postId: number;
    let basedOn: string;

    beforeEach(async () => {
      await open('teacher');
      const { first, ...discussion } = await firstDiscussion();
      ({ discussionId } = discussion);
      postId = first.id;
      // Taken before a test changes anything. A change carries this version along, and it is
      // compared with the post on the site before that is overwritten.
      basedOn = await versionOf(await AddonModForum.instance.getPostToEdit(postId));
    });

    // `sentBefore` is an earlier text of the same change that may have reached the site. It lets
    // the app know its own work there, although that no longer fits `basedOn`.
    const changeTo = (message: string, sentBefore?: string) =>
      editChange({
        ...place(),
        discussionId,
        postId,
        subject: 'Shells & socks',
        message,
        basedOn,
        sentBefore: sentBefore ? { subject: 'Shells & socks', message: sentBefore } : undefined,
      });
    const onSite = async () => (await AddonModForum.instance.getPostToEdit(postId)).message;

    it('reaches the site when only its answer gets lost, and is no work of others then', async () => {
      await demo.control({ faults: [{ kind: 'lost', function: 'mod_forum_update_discussion_post' }] });
      expect(await post(changeTo('<p>One sock.</p>'))).toBe(undefined);
      const updates = (await demo.requests()).flatMap(({ functions }) => functions);
      // One request is enough: the app has to see that the site already holds its text instead of
      // sending it again.
      expect(updates.filter(({ name }) => name === 'mod_forum_update_discussion_post')).toHaveLength(1);

      // The site now holds "One sock.", which isn't the version in `basedOn`. Without `sentBefore`
      // this would look like the work of somebody else and be refused.
      expect(await post(changeTo('<p>Two socks.</p>', '<p>One sock.</p>'))).toBe(undefined);
      expect(await onSite()).toBe('<p>Two socks.</p>');
    });

    it('doesn’t take the place of what somebody else has made of it since', async () => {
      // Goes to the site directly, past the outbox, and so stands for a change by another person
      // after `basedOn` was taken.
      await AddonModForum.instance.updatePost(postId, 'Shells', '<p>A correction.</p>');
      expect((await post(changeTo('<p>One sock.</p>')))?.refusal).toContain('This post was changed');
      expect(await onSite()).toBe('<p>A correction.</p>');
    });

    it('can still be read when its post is gone', async () => {
      CoreApp.instance.setForceOffline(true);
      await post(changeTo('<p>One sock.</p>'));
      // The network has to be back for the deletion. Nothing has sent the change by then, so it
      // still waits when its post disappears.
      CoreApp.instance.setForceOffline(false);
      await AddonModForum.instance.deletePost(postId);
      const find = openPage(AddonModForumDiscussionPage, { discussionId });
      expect((await find('addon-mod-forum-post core-format-text p')).textContent).toBe('One sock.');
    });
  });

  it('tells before a download how much that is, and leaves the faces in it to other forums', async () => {
    await open();
    expect((await getDownloadSize(TALK, COURSE)).size).toBeGreaterThan(1000);
    const siteId = CoreSites.instance.getCurrentSiteId();
    const files = await downloadForum(TALK, COURSE, { siteId, readingStrategy: ReadingStrategy.OnlyNetwork });
    // `downloadForum` gives the files, and this call fetches them for the forum. After that
    // nothing is left to download, so the size has to drop to 0.
    await CoreFilepool.instance.addFilesToQueue(siteId, files, 'mod_forum', TALK);
    expect((await getDownloadSize(TALK, COURSE)).size).toBe(0);

    // Removes what was fetched for this forum. The picture of an author has to survive that, as
    // other forums may show the same face.
    await CoreFilepool.instance.removeFilesByComponent(siteId, 'mod_forum', TALK);
    const { author } = (await firstDiscussion()).first;
    expect(await CoreFilepool.instance.getFileStateByUrl(siteId, author.profileimageurl!)).toBe('downloaded');
  });

  it('sorts what it knows when the site is away', async () => {
    await open();
    // Two pages in one order are all that the app knows before the network goes. The other order
    // below was never asked for, so the app has to sort the known discussions itself.
    await AddonModForum.instance.getDiscussions(forum, 1, 0);
    await AddonModForum.instance.getDiscussions(forum, 1, 1);
    CoreApp.instance.setForceOffline(true);
    const first = await AddonModForum.instance.getDiscussions(forum, 4, 0);
    const second = await AddonModForum.instance.getDiscussions(forum, 4, 1);
    // The known discussions are split into pages again: more follows the first page, and the
    // second is the end.
    expect([first.canLoadMore, second.canLoadMore]).toEqual([true, false]);
    expect(first.discussions.slice(0, 3).map(({ subject }) => subject)).toEqual([
      'What did you find this weekend?',
      'Day 1 on the water',
      'Day 2 on the water',
    ]);
    expect(second.discussions.at(-1)?.subject).toBe('Who rows on Sunday?');
  });

  it('is still there without a network after the site was upgraded', async () => {
    demo = demoSite();
    const withoutFunctions = ['mod_forum_get_discussion_posts', 'mod_forum_get_forum_discussions'];
    // Set before the sign-in, so that the app reads and keeps the answers of the old functions.
    await demo.control({ settings: { withoutFunctions } });
    await signIn(demo);
    forum = await AddonModForum.instance.getForum(COURSE, TALK);
    const { discussionId } = await firstDiscussion();
    await demo.control({ settings: { withoutFunctions: [] } });
    // Tells the app that the new functions exist, while the cache has just answers of the old
    // ones. Offline, it has to go on using those instead of looking for answers it never got.
    await CoreSites.instance.updateSiteInfo();
    CoreApp.instance.setForceOffline(true);
    expect((await readList()).map(({ discussion }) => discussion)).toContain(discussionId);
    expect((await readPosts(discussionId)).length).toBeGreaterThan(1);
  });

  it('reads the posts of sites that answer in the old way', async () => {
    await open();
    const { discussionId, first } = await firstDiscussion();
    await demo.control({
      settings: { withoutFunctions: ['mod_forum_get_discussion_posts', 'mod_forum_get_forum_discussions'] },
    });
    // The app learns at the sign-in which functions a site has, so it needs a new one after they
    // are taken away. The posts read before serve as the measure.
    await signIn(demo);
    expect(AddonModForum.instance.isSortingAvailable()).toBe(false);
    expect((await readList())[0].discussion).toBe(discussionId);
    const old = (await readPosts(discussionId)).find(({ id }) => id === first.id);
    expect(old).toMatchObject({ parentid: 0, subject: first.subject, message: first.message, tags: first.tags });
    expect(old?.author).toMatchObject({ id: first.author.id, fullname: first.author.fullname });
  });
});

describe('the posts of a discussion', () => {
  setUpClient();

  // Has just the fields that the arranging needs; the cast stands in for the rest of a post.
  const written = (id: number, parentid: number, timecreated: number) =>
    ({ id, parentid, timecreated }) as AddonModForumPost;
  // The last one waits on the device; the post that 6 answers is hidden from the reader.
  const posts = [
    written(1, 0, 10),
    written(2, 1, 20),
    written(3, 2, 40),
    written(4, 1, 30),
    written(6, 5, 50),
    written(-2, 2, 0),
  ];
  // A post with answers becomes a list that starts with its own id, one without answers just its
  // id: 2 with the answers 3 and -2 gives [2, 3, -2].
  const shape = (post: AddonModForumPost): unknown =>
    post.children?.length ? [post.id, ...post.children.map(shape)] : post.id;

  // Post 1 begins the discussion and is left out. By time the others are 2, 4, 3, 6, and -2 counts
  // as the newest although its time is 0. Nested, 6 moves to the top level because its parent 5
  // isn't among the posts.
  it.each([
    ['flat-oldest', [2, 4, 3, 6, -2]],
    ['flat-newest', [-2, 6, 3, 4, 2]],
    ['nested', [[2, 3, -2], 4, 6]],
  ] as const)('stand in the order that the reader likes: %s', (arrangement, expected) => {
    expect(AddonModForumHelper.instance.arrange(posts, arrangement).map(shape)).toEqual(expected);
  });
});
