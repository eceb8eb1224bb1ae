/*
 * Browser tests of how comments wait on the device and reach a demo site, through the sync
 * service, the offline store and the viewer page together. Each test signs in first, then takes
 * the app offline or plants faults in the site's functions to bring about a state. `add` saves by
 * way of the sync service, which gives true when the comment was sent and false when it still
 * waits.
 */
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { page } from 'vitest/browser';
import { CoreApp } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { CoreCommentsViewerPage } from './pages/viewer/viewer';
import { CoreComments } from './services/comments';
import { commentsItemKey } from './services/comments-item';
import { CoreCommentsOffline, additionTo, deletionFrom } from './services/comments-offline';
import { CoreCommentsSync } from './services/comments-sync';

/**
 * Only the item id varies, so 20 and 40 are two items of the same area. The viewer paths opened
 * below spell out the same values and must stay in step with these.
 */
const itemOf = (itemId: number) => ({
  contextLevel: 'user',
  instanceId: 3,
  component: 'blog',
  itemId,
  area: 'format_blog',
});

describe('comments written without a network', () => {
  const route = 'comments/:contextLevel/:instanceId/:componentName/:itemId';
  setUpClient(...providePages([{ path: route, component: CoreCommentsViewerPage }]));

  let demo: DemoSite;
  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo);
  });

  const add = (itemId: number, text: string) => CoreCommentsSync.instance.save(additionTo(itemOf(itemId), text));
  // Reads from the network only, so that an expectation is about what the site has and not about
  // what the device remembers.
  const textsOn = async (itemId: number) => {
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork };
    return (await CoreComments.instance.getComments(itemOf(itemId), 0, options)).comments.map(({ content }) => content);
  };

  it('are sent to their items once, also when two ask for it at the same time', async () => {
    CoreApp.instance.setForceOffline(true);
    expect([await add(20, 'First'), await add(40, 'Second')]).toEqual([false, false]);
    // The later text takes the place of the waiting one for item 20, so 'First' alone must not
    // reach the site. The comment for item 40 is left as it is.
    await add(20, 'First, with\na second line');
    expect(await CoreCommentsOffline.instance.getComment(itemOf(20))).toMatchObject({
      content: 'First, with\na second line',
    });

    CoreApp.instance.setForceOffline(false);
    const key = commentsItemKey(itemOf(20));
    // Three syncs overlap. If each sent what is stored, item 20 would list its comment more than
    // once. Item 40 is reached through syncAll alone.
    await Promise.all([
      CoreCommentsSync.instance.syncIfNeeded(key),
      CoreCommentsSync.instance.syncIfNeeded(key),
      CoreCommentsSync.instance.syncAll(),
    ]);
    expect([await textsOn(20), await textsOn(40)]).toEqual([
      ['<p>First, with<br>a second line</p>'],
      ['<p>Second</p>'],
    ]);
  });

  it('don’t come twice when only the answer was lost', async () => {
    // The site stores the comment, but its reply doesn't arrive. The save still has to end with
    // true, though the site returns the text as HTML, with <br> where the device had a line break.
    await demo.control({ faults: [{ kind: 'lost', function: 'core_comment_add_comments' }] });
    expect(await add(20, 'Lovely\nlimpets')).toBe(true);
    expect(await textsOn(20)).toEqual(['<p>Lovely<br>limpets</p>']);
    expect(await CoreCommentsOffline.instance.getComment(itemOf(20))).toBe(undefined);
  });

  it.each(['Lovely limpets', 'Lovely mussels'])(
    'don’t come twice either when their author then sends “%s”',
    async (text) => {
      const lost = { kind: 'lost', function: 'core_comment_add_comments' } as const;
      // The look at the site that would clear up the lost reply is refused too, so the first add
      // gives false although the site has the comment. After the second add one comment may
      // remain: the same one for 'Lovely limpets', the new one alone for 'Lovely mussels'.
      await demo.control({ faults: [lost, { kind: 'refuse', function: 'core_comment_get_comments' }] });
      expect(await add(20, 'Lovely limpets')).toBe(false);
      expect(await add(20, text)).toBe(true);
      expect(await textsOn(20)).toEqual([`<p>${text}</p>`]);
    },
  );

  it('are nowhere once they are given up, also when only the answer was lost', async () => {
    await textsOn(20);
    const lost = { kind: 'lost', function: 'core_comment_add_comments' } as const;
    await demo.control({ faults: [lost, { kind: 'refuse', function: 'core_comment_get_comments', times: 0 }] });
    expect(await add(20, 'Hasty words')).toBe(false);
    await demo.control({ clearFaults: true });
    CoreApp.instance.setForceOffline(true);
    await openPages('/comments/user/3/blog/20;area=format_blog');
    await expect.element(page.getByText('Not sent yet')).toBeVisible();
    await page.getByRole('button', { name: 'Delete' }).click();
    // After the first click more than one button may bear this name, hence last(). The alert
    // dialog then asks once more before anything is deleted.
    await page.getByRole('button', { name: 'Delete' }).last().click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect.element(page.getByText('Not sent yet')).not.toBeInTheDocument();
    CoreApp.instance.setForceOffline(false);
    // The site has the comment, as only its reply was lost. Dropping the waiting entry on the
    // device would therefore not be enough: this sync has to take the comment off the site as
    // well.
    await CoreCommentsSync.instance.syncAll();
    expect(await textsOn(20)).toEqual([]);
  });

  it('come twice when their author says the same twice, also when an answer was lost', async () => {
    await add(20, 'Yes!');
    // The second 'Yes!' doesn't get through at first, and the site already has an equal text. A
    // check by text alone would take it for sent and leave one comment instead of two.
    await demo.control({ faults: [{ kind: 'refuse', function: 'core_comment_add_comments' }] });
    await add(20, 'Yes!');
    await CoreCommentsSync.instance.syncAll();
    expect(await textsOn(20)).toEqual(['<p>Yes!</p>', '<p>Yes!</p>']);
  });

  it('are sent once when one that waits is written anew', async () => {
    await openPages('/comments/user/3/blog/20;area=format_blog');
    await expect.element(page.getByRole('button', { name: 'Add a comment' })).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    // Stored while the page is already open, so the form has to pick up the waiting text when it
    // opens.
    await add(20, 'Old words');
    await page.getByRole('button', { name: 'Add a comment' }).click();
    await expect.element(page.getByPlaceholder('Add a comment')).toHaveValue('Old words');
    CoreApp.instance.setForceOffline(false);
    // The waiting comment goes out while the form still shows it. Saving 'New words' then has to
    // replace the one just sent, or the site would list both.
    await CoreCommentsSync.instance.syncAll();
    await page.getByPlaceholder('Add a comment').fill('New words');
    await page.getByRole('button', { name: 'Save comment' }).click();
    // The click only starts the saving, so the site is asked again until it has the new text.
    await eventually(async () => expect(await textsOn(20)).toEqual(['<p>New words</p>']));
  });

  it('can be deleted on the site later, or kept after all', async () => {
    await add(20, 'Going');
    const [{ id }] = (await CoreComments.instance.getComments(itemOf(20))).comments;
    CoreApp.instance.setForceOffline(true);
    const remove = () => CoreCommentsSync.instance.save(deletionFrom(itemOf(20), id));
    await remove();
    // True says that there was a waiting deletion to take back. Afterwards the set of deletions
    // for the item is empty, and the next remove starts afresh.
    expect(await CoreCommentsOffline.instance.undoDeleteComment(itemOf(20), id)).toBe(true);
    expect((await CoreCommentsOffline.instance.getDeletedComments(itemOf(20))).size).toBe(0);
    await remove();
    CoreApp.instance.setForceOffline(false);
    await CoreCommentsSync.instance.syncAll();
    expect(await textsOn(20)).toEqual([]);
  });

  it('stand beside those of the site, and what is deleted can be restored', async () => {
    await add(20, 'On the site');
    await openPages('/comments/user/3/blog/20;area=format_blog');
    await expect.element(page.getByText('On the site')).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    await page.getByRole('button', { name: 'Delete' }).click();
    await page.getByRole('button', { name: 'Delete' }).last().click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    // Offline a deletion is only a mark: the comment stays in view beside it, which is what lets
    // Restore bring it back.
    await expect.element(page.getByText('Deleted offline')).toBeVisible();
    await expect.element(page.getByText('On the site')).toBeVisible();
    await page.getByRole('button', { name: 'Restore' }).click();
    await expect.element(page.getByText('Deleted offline')).not.toBeInTheDocument();

    await page.getByRole('button', { name: 'Add a comment' }).click();
    await page.getByPlaceholder('Add a comment').fill('On the train');
    await page.getByRole('button', { name: 'Save comment' }).click();
    await expect.element(page.getByText('Not sent yet')).toBeVisible();
    // Another one would take its place: the form goes on with it.
    await page.getByRole('button', { name: 'Add a comment' }).click();
    await expect.element(page.getByPlaceholder('Add a comment')).toHaveValue('On the train');
  });

  it('stay when the site refuses them, and say why', async () => {
    CoreApp.instance.setForceOffline(true);
    await add(20, 'Hello');
    CoreApp.instance.setForceOffline(false);
    const error = { errorcode: 'closed', message: 'Comments are closed' };
    await demo.control({ faults: [{ kind: 'error', function: 'core_comment_add_comments', error }] });
    // A refusal by the site doesn't make the sync reject. It comes back as a warning that carries
    // the site's reason.
    const { warnings } = await CoreCommentsSync.instance.sync(commentsItemKey(itemOf(20)));
    expect(warnings).toEqual(["Your comment couldn't be sent. Comments are closed"]);
    // The text stays in the store with the reason beside it, so a refusal doesn't cost the author
    // what was written.
    expect(await CoreCommentsOffline.instance.getComment(itemOf(20))).toEqual({
      content: 'Hello',
      refusal: 'Comments are closed',
    });
  });

  it('aren’t lost without a question when the site refuses them once more', async () => {
    await openPages('/comments/user/3/blog/20;area=format_blog');
    await expect.element(page.getByRole('button', { name: 'Add a comment' })).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    await add(20, 'Long thoughts');
    await page.getByRole('button', { name: 'Add a comment' }).click();
    await expect.element(page.getByPlaceholder('Add a comment')).toHaveValue('Long thoughts');
    CoreApp.instance.setForceOffline(false);
    const error = { errorcode: 'closed', message: 'Comments are closed' };
    await demo.control({ faults: [{ kind: 'error', function: 'core_comment_add_comments', error }] });
    await page.getByRole('button', { name: 'Save comment' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    // The form still holds exactly the text it opened with, so a test for edits alone would close
    // it unasked. The question has to come all the same, because the save has just failed.
    await page.getByRole('button', { name: 'Close' }).click();
    await expect.element(page.getByText(/Discard your changes/)).toBeVisible();
  });
});
