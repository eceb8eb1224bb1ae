/*
 * Runs the screen of a choice in a browser against a demo site, and the rules of its state without
 * either. Most tests sign in, open a choice, act as a user would and wait for what the page then
 * says. Several change the site behind the app's back, through plain requests, or cut the app off
 * from the network, so that a waiting answer meets a site that has moved on. The expected counts
 * depend on who has answered in the demo data, so a change there changes the numbers here.
 */
import { page } from 'vitest/browser';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreApp } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonModChoiceModule } from './choice.module';
import { indexScreen } from './handlers';
import { AddonModChoice } from './services/choice';
import { CHOICE_OUTBOX } from './services/choice-offline';
import type { AddonModChoiceRecord } from './services/choice-records';
import { stateOf } from './services/choice-state';
import { AddonModChoiceSync } from './services/choice-sync';

/**
 * The course and the choices in it, by the id of their course module. The tests rely on how each
 * is set up: the boats have limited places, the picnic takes several answers, the dinghy's name is
 * closed, the landing is still a preview, and the seasick one is final once answered.
 */
const COURSE = 20;
const WHICH_BOAT = 2190;
const PICNIC = 2191;
const NAME_OF_THE_DINGHY = 2192;
const LANDING = 2193;
const SEASICK = 2194;

const SUBMIT = 'mod_choice_submit_choice_response';

describe('a choice', () => {
  setUpClient(
    withFeatures(AddonModChoiceModule),
    ...providePages([{ path: 'home', children: [moduleRoute('choice/:cmId', indexScreen)] }]),
  );

  // Signs in before the page opens, because the screen reads the choice as the current user.
  // Without a username it is the demo site's default user.
  async function open(cmId: number, username?: string): Promise<DemoSite> {
    const demo = demoSite();
    await signIn(demo, username);
    await openPages(`/home/choice/${cmId}`);
    return demo;
  }

  const button = (name: string) => page.getByRole('button', { name });
  // Only the beginning has to match, so that whatever follows the text within the same option,
  // such as a mark that it is full, doesn't matter. The name goes into a pattern: special
  // characters in it would need escaping.
  const option = (name: string) => page.getByRole('radio', { name: new RegExp(`^${name}`) });
  // One request can carry several functions, so the calls are counted and not the requests.
  const timesSent = async (demo: DemoSite): Promise<number> =>
    (await demo.requests()).flatMap(({ functions }) => functions).filter(({ name }) => name === SUBMIT).length;

  async function choose(name: string): Promise<void> {
    await option(name).click();
    await button('Save my choice').click();
  }

  /** Somebody, or the same person at another device, chooses one of the boats. */
  async function chooseElsewhere(demo: DemoSite, username: string, boat: string): Promise<number> {
    // Signing in at the demo site gives a token of its own; the user of the app stays signed in.
    // The ids below are still read through the app, so a test has to open the choice first.
    const { token } = await demo.signIn(username);
    const { id } = await AddonModChoice.instance.getChoice(COURSE, WHICH_BOAT);
    const options = await AddonModChoice.instance.getOptions({ id, coursemodule: WHICH_BOAT });
    const response = String(options.find(({ text }) => text === boat)!.id);
    // The site takes a list as numbered form fields. A single entry is enough, as one can choose
    // just one boat.
    const args = { wstoken: token, wsfunction: SUBMIT, choiceid: String(id), 'responses[0]': response };
    await fetch(`${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`, {
      method: 'POST',
      body: new URLSearchParams(args),
    });
    // This is the id of the choice itself, which the outbox goes by, and not that of the course
    // module.
    return id;
  }

  // Nine people have answered once the user has: 3 of 9 is 33.3%. Changing to the blue boat makes
  // 6 of 9, 66.7%, so the total stays and the old answer isn't counted twice. After the removal
  // the results are hidden again, as they were before the first answer.
  it('is answered, changed and withdrawn, and shows what everybody chose', async () => {
    await open(WHICH_BOAT);
    await expect.element(page.getByText("You can't see the results at the moment.")).toBeVisible();
    await expect.element(button('Save my choice')).toBeDisabled();
    await choose('The red boat');
    await expect.element(page.getByText('Number of responses: 3 (33.3%)')).toBeVisible();
    await expect.element(page.getByText('Maya Okafor')).toBeVisible();
    // The answer also has to show in the course, where the activity now counts as done.
    const modules = (await CoreCourse.instance.getSections(COURSE)).flatMap((section) => section.modules);
    expect(modules.find(({ id }) => id === WHICH_BOAT)?.completiondata?.state).toBe(1);

    await choose('The blue boat');
    await expect.element(page.getByText('Number of responses: 6 (66.7%)')).toBeVisible();
    await button('Remove my choice').click();
    await answerAlert('OK');
    await expect.element(page.getByText("You can't see the results at the moment.")).toBeVisible();
    await expect.element(option('The blue boat')).toHaveAttribute('aria-checked', 'false');
  });

  it('is there without a network once it was downloaded', async () => {
    const demo = demoSite();
    await signIn(demo);
    await CoreCourses.instance.getUserCourses();
    const sections = await CoreCourse.instance.getSections(COURSE);
    const module = sections.flatMap(({ modules }) => modules).find(({ id }) => id === PICNIC)!;
    await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
    // The demo site refuses requests too, so one that ignored the forced offline state would still
    // not get an answer. What the page shows then can only come from the download.
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    CoreApp.instance.setForceOffline(true);
    await openPages(`/home/choice/${PICNIC}`);
    await expect.element(page.getByRole('checkbox', { name: 'Fruit' })).toBeVisible();
    await expect.element(page.getByText('Number of responses: 3 (75.0%)')).toBeVisible();
  });

  // The share is one of people and not of ticks: the downloaded choice showed 3 of 4, 75.0%, and
  // one more person with two ticks makes 4 of 5, 80.0%. The user's name stands twice, once under
  // each option.
  it('takes several answers where it may', async () => {
    await open(PICNIC);
    await page.getByRole('checkbox', { name: 'Bread & cheese' }).click();
    await page.getByRole('checkbox', { name: 'Fruit' }).click();
    await button('Save my choice').click();
    await expect.element(page.getByText('Number of responses: 4 (80.0%)')).toBeVisible();
    expect(page.getByText('Maya Okafor').elements()).toHaveLength(2);
  });

  it('says so when somebody else was faster, and shows what is left', async () => {
    const demo = await open(WHICH_BOAT);
    await expect.element(page.getByText('(Full)')).toBeVisible();
    await expect.element(option('The small one')).toHaveAttribute('aria-disabled', 'true');
    // Picked while there is still a place. The page doesn't learn that it is gone until the answer
    // is refused and the choice is read again.
    await option('The blue boat').click();

    const id = await chooseElsewhere(demo, 'sam', 'The blue boat');
    await button('Save my choice').click();
    await expect.element(page.getByText('This choice is full and no longer available.')).toBeVisible();
    await answerAlert('OK');
    await expect.element(option('The blue boat')).toHaveAttribute('aria-disabled', 'true');
    await expect.element(button('Save my choice')).toBeDisabled();
    // A refusal that comes while the user is there is shown at once, and nothing stays behind to
    // be sent later.
    expect(await CHOICE_OUTBOX.has(id)).toBe(false);
  });

  it('offers a place that somebody has left since', async () => {
    const demo = await open(WHICH_BOAT);
    const id = await chooseElsewhere(demo, 'sam', 'The blue boat');
    // Opening the page again has to ask the site. A stored copy would show the boat as it was
    // before, here with a place left and further down still full.
    await openPages(`/home/choice/${WHICH_BOAT}`);
    await expect.element(option('The blue boat')).toHaveAttribute('aria-disabled', 'true');
    const { token } = await demo.signIn('sam');
    const args = { wstoken: token, wsfunction: 'mod_choice_delete_choice_responses', choiceid: String(id) };
    const body = new URLSearchParams(args);
    await fetch(`${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`, { method: 'POST', body });
    await openPages(`/home/choice/${WHICH_BOAT}`);
    await expect.element(option('The blue boat')).not.toHaveAttribute('aria-disabled', 'true');
  });

  // Sam was among the nine already and only changes boats: the blue one goes from 5 of 9, 55.6%,
  // to 6 of 9, 66.7%. With a tenth person it would be 60.0%.
  it('counts in its results whoever has chosen since', async () => {
    const demo = await open(WHICH_BOAT);
    await choose('The red boat');
    await expect.element(page.getByText('Number of responses: 5 (55.6%)')).toBeVisible();
    await chooseElsewhere(demo, 'sam', 'The blue boat');
    await openPages(`/home/choice/${WHICH_BOAT}`);
    await expect.element(page.getByText('Number of responses: 6 (66.7%)')).toBeVisible();
  });

  it('says what the results lack, also when an answer is withdrawn without a network', async () => {
    await open(WHICH_BOAT);
    await choose('The red boat');
    await expect.element(page.getByText('Number of responses: 3 (33.3%)')).toBeVisible();
    // From here on the removal can only wait on the device, while the results last read still
    // contain the answer. The notice has to explain that difference.
    CoreApp.instance.setForceOffline(true);
    await button('Remove my choice').click();
    await answerAlert('OK');
    await expect.element(page.getByText(/It is still counted here/)).toBeVisible();
  });

  it('is answered without a network, once, also when the site’s answer gets lost', async () => {
    const demo = await open(WHICH_BOAT);
    await expect.element(option('The red boat')).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    await choose('The red boat');
    await expect.element(page.getByText(/This choice has changes that haven't been sent yet/)).toBeVisible();
    await expect.element(option('The red boat')).toHaveAttribute('aria-checked', 'true');

    // The site carries out the call, but its reply never reaches the app, which can't tell whether
    // the answer was saved.
    await demo.control({ faults: [{ kind: 'lost', function: SUBMIT }] });
    CoreApp.instance.setForceOffline(false);
    // The first attempt may fail because of the lost reply, so its error is ignored. The second
    // has to find that the site has the answer already: sending it again would make the count
    // below 2.
    await AddonModChoiceSync.instance.syncAll().catch(() => undefined);
    await AddonModChoiceSync.instance.syncAll();
    await eventually(async () => expect(await CHOICE_OUTBOX.has()).toBe(false));
    await expect.element(page.getByText('Number of responses: 3 (33.3%)')).toBeVisible();
    expect(await timesSent(demo)).toBe(1);
  });

  it('doesn’t change back when an older answer arrives from another device', async () => {
    const demo = await open(WHICH_BOAT);
    await expect.element(option('The red boat')).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    await choose('The red boat');
    await expect.element(page.getByText(/This choice has changes/)).toBeVisible();
    // The forced offline state holds for the app only; this request goes out by itself. So the
    // site has a different answer by the time the waiting one could be sent.
    await chooseElsewhere(demo, 'student', 'The blue boat');
    CoreApp.instance.setForceOffline(false);
    await AddonModChoiceSync.instance.syncAll();
    await expect.element(page.getByText(/Your choice was changed on the site/)).toBeVisible();
    await expect.element(option('The blue boat')).toHaveAttribute('aria-checked', 'true');
  });

  // Both ways the waiting answer is the same as the one on the site, so it has to leave the outbox
  // and make way for the results. In the first case the app had begun to send it, in the second it
  // comes from another device.
  it.each([true, false])(
    'shows the results when the site has the answer already, from here: %s',
    async (isFromHere) => {
      const demo = await open(WHICH_BOAT);
      await expect.element(page.getByText("You can't see the results at the moment.")).toBeVisible();
      CoreApp.instance.setForceOffline(true);
      await choose('The red boat');
      await expect.element(page.getByText(/This choice has changes/)).toBeVisible();
      if (isFromHere) {
        // The app was closed before it had the site's answer.
        await CHOICE_OUTBOX.markSending((await CHOICE_OUTBOX.list())[0]);
      }
      await chooseElsewhere(demo, 'student', 'The red boat');
      CoreApp.instance.setForceOffline(false);
      await AddonModChoiceSync.instance.syncAll();
      await expect.element(page.getByText('Number of responses: 3 (33.3%)')).toBeVisible();
      expect(await CHOICE_OUTBOX.has()).toBe(false);
    },
  );

  it('that closed before an answer arrived still shows that answer', async () => {
    const demo = await open(WHICH_BOAT);
    await expect.element(option('The red boat')).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    await choose('The red boat');
    await expect.element(page.getByText(/This choice has changes/)).toBeVisible();
    // The choice ends on the site while the answer still waits here, so the sync is refused. The
    // answer must stay readable until the user discards it.
    await demo.control({ activity: { id: WHICH_BOAT, settings: { due: 1 } } });
    CoreApp.instance.setForceOffline(false);
    await AddonModChoiceSync.instance.syncAll();
    await expect.element(page.getByText(/The site didn't accept it: .*closed/)).toBeVisible();
    await expect.element(page.getByText('The red boat').first()).toBeVisible();
    await button('Discard').click();
    await answerAlert('Delete');
    await eventually(() => expect(page.getByText(/This choice has changes/).elements()).toHaveLength(0));
  });

  // A failed answer leaves the pick in place, so this checks that the screen ignores it once the
  // choice can't be edited. Otherwise the pick would look like an answer that was given.
  it('that closes while one thinks doesn’t claim that one has chosen', async () => {
    const demo = await open(WHICH_BOAT);
    await option('The red boat').click();
    await demo.control({ activity: { id: WHICH_BOAT, settings: { due: 1 } } });
    await button('Save my choice').click();
    await answerAlert('OK');
    await expect.element(page.getByText(/This choice closed on/)).toBeVisible();
    expect(page.getByText(/Your choice:/).elements()).toHaveLength(0);
  });

  it('that can’t be changed later asks first', async () => {
    await open(SEASICK);
    await choose('No');
    await answerAlert('OK');
    // The buttons go away only after the answer was sent and the choice read again, hence the
    // waiting.
    await eventually(() => expect(button('Save my choice').elements()).toHaveLength(0));
    await expect.element(option('No')).toHaveAttribute('aria-checked', 'true');
    expect(button('Remove my choice').elements()).toHaveLength(0);
  });

  // The first two rows are the same closed choice: who has answered sees that answer, who hasn't
  // just reads that it is over. In none of the three can anything be saved.
  it.each([
    [NAME_OF_THE_DINGHY, 'student', /Your choice:\s*Periwinkle/],
    [NAME_OF_THE_DINGHY, 'amara', /This choice closed on/],
    [LANDING, 'student', /This is only a preview/],
  ])('%i tells %s when it is open', async (cmId, username, text) => {
    await open(cmId, username);
    await expect.element(page.getByText(text).first()).toBeVisible();
    expect(button('Save my choice').elements()).toHaveLength(0);
  });

  // The times in the table are seconds from now. The last column holds whether one can edit and
  // whether one can delete: while the choice is open and unanswered that is true and false, as
  // there is nothing to withdraw yet.
  const HOUR = 3600;
  it.each([
    ['before it opens', { timeopen: HOUR }, false, [false, false]],
    ['after it closed', { timeclose: -HOUR }, true, [false, false]],
    ['while it is open', { timeopen: -HOUR, timeclose: HOUR }, false, [true, false]],
    ['after an answer', {}, true, [true, true]],
    ['after a final answer', { allowupdate: false }, true, [false, false]],
  ])('can be edited and emptied or not %s', (_, given, hasAnswered, can) => {
    const now = Math.round(Date.now() / 1000);
    const { timeopen, timeclose, allowupdate }: Partial<AddonModChoiceRecord> = given;
    // A time that isn't given becomes 0, which means no limit, and not the present moment. Only
    // three fields are filled in: if `stateOf` comes to read another, it is undefined here in
    // spite of the cast.
    const state = stateOf(
      {
        timeopen: timeopen ? now + timeopen : 0,
        timeclose: timeclose ? now + timeclose : 0,
        allowupdate: allowupdate ?? true,
      } as AddonModChoiceRecord,
      hasAnswered,
    );
    expect([state.canEdit, state.canDelete]).toEqual(can);
  });
});
