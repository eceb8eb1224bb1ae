/*
 * Tests how submissions and grades travel between the device and a demo site whose faults and
 * settings each test controls. open() has to come first: it creates the site, signs a user in and
 * sets `demo` and `assign`, which the helpers share. handIn() and grade() send through the sync
 * service, together with the version that the user had seen; elsewhere() writes past the app, as
 * another person would. What really arrived is then read from the network with onSite() and
 * submission(), and calls() tells how often a function was requested. Other tests take the same
 * paths through the pages.
 */
import { page } from 'vitest/browser';
import type { DeviceFileEntry } from '@/device/file';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreApp, CoreFile, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { workIsDone } from '@/singletons/hold-input';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonModAssignModule } from './assign.module';
import { indexScreen } from './handlers/handlers';
import { onlineTextInput } from './plugins/submission-inputs';
import { AddonModAssign, AddonModAssignProvider } from './services/assign';
import { AddonModAssignOffline } from './services/assign-offline';
import type { AddonModAssignAssign, AddonModAssignSubmissionStatus } from './services/assign-records';
import {
  AddonModAssignSync,
  AddonModAssignSyncProvider,
  versionOfAttempt,
  versionOfGrade,
  versionOfSubmission,
} from './services/assign-sync';
import { filesOf, textOf } from './services/plugin-records';
import { readSubmissionRows } from './services/submission-rows';
import { readSubmissionView } from './services/submission-view';

const COURSE = 20;
/**
 * These seven are course module ids, as the routes and open() take them. The services want
 * `assign.id` instead, which open() looks up.
 */
const REPORT = 2150;
const LOGBOOK = 2152;
const CHART = 2153;
const LETTER = 2154;
const AGAIN = 2156;
const BOAT = 2157;
const PROMISE = 2158;
const RED_BOAT = 201;
/**
 * The account that signs in as "student", and so the one for which writeElsewhere() writes unless
 * it is given a name.
 */
const MAYA = 3;
const YUKI = 6;
const OMAR = 7;

/**
 * Used to aim a fault at one function as well as to count its calls, so both speak of the same
 * request.
 */
const SAVE = 'mod_assign_save_submission';
const GRADE = 'mod_assign_submit_grading_form';
const STATUS = 'mod_assign_get_submission_status';

describe('an assignment', () => {
  const editPage = {
    path: 'assign/:moduleId/edit',
    loadComponent: async () => (await import('./pages/edit/edit')).AddonModAssignEditPage,
  };
  const reviewPage = {
    path: 'assign/:moduleId/submission/:submitId',
    loadComponent: async () =>
      (await import('./pages/submission-review/submission-review')).AddonModAssignSubmissionReviewPage,
  };
  // The routes lie under "home", which is why the addresses in the tests begin with /home/assign.
  const pages = [{ path: 'home', children: [editPage, reviewPage, moduleRoute('assign/:cmId', indexScreen)] }];
  setUpClient(withFeatures(AddonModAssignModule), ...providePages(pages));

  let demo: DemoSite;
  let assign: AddonModAssignAssign;

  async function open(cmId: number, username?: string): Promise<void> {
    demo = demoSite();
    await signIn(demo, username);
    assign = await AddonModAssign.instance.getAssignment(COURSE, cmId);
    // Comes last, so that calls() doesn't count what signing in and looking up the assignment have
    // requested.
    await demo.control({ clearRequests: true });
  }

  /** What the site has now. */
  const onSite = (userId = 0) =>
    AddonModAssign.instance.getSubmissionStatus(assign.id, { userId, readingStrategy: ReadingStrategy.OnlyNetwork });

  // Flattens the parts of a submission for comparison: their texts are joined and their files put
  // into one list. Where nothing was submitted, status and text are empty strings. `found` is the
  // record itself, from which a version can be made.
  async function submission() {
    const { lastattempt } = await onSite();
    const found = lastattempt?.submission;
    const parts = found?.plugins ?? [];
    return { status: found?.status ?? '', text: parts.map(textOf).join(''), files: parts.flatMap(filesOf), found };
  }

  /** As the page does it, from what the user has seen. */
  async function handIn(text: string, { files, basedOn }: { files?: DeviceFileEntry[]; basedOn?: number } = {}) {
    // A site that can't be read counts as one without a submission, and the text then goes into an
    // empty text part. The reading is also a request for STATUS, which a fault with `skip` has to
    // allow for.
    const { found } = await submission().catch(() => ({ found: undefined }));
    const plugins = found?.plugins ?? [{ type: 'onlinetext', name: '' }];
    const { plugindata = {} } = onlineTextInput(plugins[0], text);
    // Unless a test names an older version, the work is based on what was read just now, so
    // nothing stands in its way. A test of a conflict passes `basedOn` itself.
    const data = {
      courseId: COURSE,
      cmId: assign.cmid,
      plugindata,
      filesPart: 'files_filemanager',
      basedOn: basedOn ?? versionOfSubmission(found),
    };
    return AddonModAssignSync.instance.saveSubmission(assign.id, data, files);
  }

  /** Somebody else, or the same student in a browser. */
  async function elsewhere(username: string, name: string, args: Record<string, string | number>): Promise<void> {
    // Takes a token of its own and sends with a plain fetch, so the app gets no hint that
    // something has changed.
    const { token } = await demo.signIn(username);
    const body = new URLSearchParams({ wsfunction: name, wstoken: token });
    Object.entries(args).forEach(([key, value]) => body.set(key, String(value)));
    const reply = await fetch(`${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`, {
      method: 'POST',
      body,
    });
    // Both functions sent this way answer with an empty list when all went well. Anything else
    // means that the preparation failed, and it is better to stop here than at a later
    // expectation.
    expect(await reply.json()).toEqual([]);
  }

  const writeElsewhere = (text: string, username = 'student') =>
    elsewhere(username, SAVE, {
      assignmentid: assign.id,
      'plugindata[onlinetext_editor][text]': text,
      'plugindata[onlinetext_editor][format]': 1,
      'plugindata[onlinetext_editor][itemid]': 0,
    });

  // One request can carry several functions, so the functions are counted and not the requests.
  const calls = async (name: string) =>
    (await demo.requests()).flatMap(({ functions }) => functions).filter((one) => one.name === name).length;

  describe('is handed in once and whole', () => {
    // `sent` is how often the work has to go out. Where the site did the work and only its answer
    // is late, lost or cut, the app must find that out and not send again. Where the connection
    // was refused or a foreign page came, nothing was done, and a second call is needed.
    it.each([
      { site: 'answers late', fault: { kind: 'slow', delay: 1500 }, sent: 1 },
      { site: 'does the work and loses its answer', fault: { kind: 'lost' }, sent: 1 },
      { site: 'breaks off its answer', fault: { kind: 'cut' }, sent: 1 },
      { site: 'ends the connection', fault: { kind: 'refuse' }, sent: 2 },
      { site: 'shows a page of another program', fault: { kind: 'html' }, sent: 2 },
    ] as const)('when the site $site', async ({ fault, sent }) => {
      await open(REPORT);
      // Without `times` the fault strikes once, so a second call gets through. Only SAVE is hit:
      // the app can still read the status to learn whether the work has arrived.
      await demo.control({ faults: [{ ...fault, function: SAVE }] });
      const file = await CoreFile.instance.writeFile('tmp/picked/table.csv', 'limpet,40');
      expect(await handIn('<p>Forty limpets.</p>', { files: [file] })).toBe(undefined);

      // The size is that of "limpet,40", nine characters: the file has arrived whole and just
      // once.
      expect(await submission()).toMatchObject({
        status: 'submitted',
        text: '<p>Forty limpets.</p>',
        files: [{ filename: 'table.csv', filesize: 9 }],
      });
      expect(await calls(SAVE)).toBe(sent);
      expect(await AddonModAssignOffline.instance.hasOfflineData(assign.id)).toBe(false);
    });

    it('when there is no site for a long time, and it says so until then', async () => {
      await open(REPORT);
      // With no function named, the fault hits all of them, and `times: 0` keeps it up until the
      // faults are cleared.
      await demo.control({ faults: [{ kind: 'refuse', times: 0 }] });
      const file = await CoreFile.instance.writeFile('tmp/picked/table.csv', 'limpet,40');
      // The work is waiting, but without a refusal, since the site has never judged it.
      expect(await handIn('<p>Forty limpets.</p>', { files: [file] })).toMatchObject({ refusal: undefined });
      // The picked file is gone after this. It can arrive later only if the waiting work has kept
      // a copy of its own.
      await CoreFile.instance.clearTmpFolder();
      // The user goes over the text again, in a tunnel.
      CoreApp.instance.setForceOffline(true);
      // No files are given this time. The text is replaced, yet the file of the first try must
      // stay with the waiting work, as the end of the test shows.
      await handIn('<p>Forty-one limpets.</p>');
      CoreApp.instance.setForceOffline(false);

      await demo.control({ clearFaults: true });
      expect((await submission()).status).toBe('');
      expect(await AddonModAssignSync.instance.syncAssign(assign.id)).toMatchObject({ updated: true, warnings: [] });
      expect(await submission()).toMatchObject({
        status: 'submitted',
        text: '<p>Forty-one limpets.</p>',
        files: [{ filename: 'table.csv' }],
      });
    });

    it('and what the site refuses stays on the device, with the reason', async () => {
      await open(LOGBOOK);
      // "fog " repeated 301 times makes 301 words, one more than the limit.
      const waiting = await handIn(`<p>${'fog '.repeat(301)}</p>`);
      expect(waiting?.refusal).toBe('The word limit is 300 words, and you have written 301.');
      expect((await submission()).text).toContain('we heard the <em>seals</em>');
      expect(await AddonModAssignOffline.instance.getSubmission(assign.id)).toMatchObject({ id: waiting?.id });
    });

    it('and one message says that the site has hidden the assignment meanwhile', async () => {
      await open(REPORT);
      await openPages(`/home/assign/${REPORT}`);
      await page.getByRole('button', { name: 'Add submission' }).click();
      await page.getByRole('textbox').fill('Forty limpets.');
      await demo.control({ activity: { id: REPORT, visible: false } });
      await page.getByRole('button', { name: 'Save' }).last().click();
      await expect.element(page.getByRole('alertdialog').getByText(/Activity is hidden/)).toBeVisible();
      await expect.element(page.getByText('Forty limpets.')).toBeVisible();
      // The screen below reads anew, and fails as well.
      const options = { readingStrategy: ReadingStrategy.OnlyNetwork };
      await expect(AddonModAssign.instance.getAssignment(COURSE, REPORT, options)).rejects.toThrow();
      // The reading that fails after the save could bring up a second message late. Only when all
      // work is done does counting the dialogs prove that there is just one.
      await workIsDone();
      expect(page.getByRole('alertdialog').elements()).toHaveLength(1);
    });

    it('and a slow site never lets it look as if nothing was', async () => {
      await open(REPORT);
      await openPages(`/home/assign/${REPORT}`);
      await expect.element(page.getByText('Nothing submitted')).toBeVisible();
      await page.getByRole('button', { name: 'Add submission' }).click();
      await page.getByRole('textbox').fill('Forty limpets.');
      // The first reading of the status passes, and each one after it takes 1500 ms. That
      // stretches the moment in which the work is sent but the screen doesn't know its state yet.
      await demo.control({ faults: [{ kind: 'slow', delay: 1500, function: STATUS, skip: 1, times: 0 }] });
      await page.getByRole('button', { name: 'Save' }).click();
      await expect.element(page.getByText('Nothing submitted')).not.toBeInTheDocument();
      // Looks once, without waiting: neither the old state nor the new one may be shown in
      // between. The next line waits until the slow answer is there.
      expect(page.getByText('Submitted for grading').query()).toBe(null);
      await expect.element(page.getByText('Submitted for grading')).toBeVisible();
    });

    it('when the site takes it after all, as it was written before', async () => {
      await open(LOGBOOK);
      const lock = (locked: boolean) =>
        demo.control({ submission: { username: 'student', activity: LOGBOOK, locked } });
      // While locked, the site refuses the work, which then stays on the device. The edit page has
      // to open with that text and not with the one the site holds, and saving it after the
      // unlocking sends it.
      await lock(true);
      expect(await handIn('<p>Forty limpets.</p>')).toHaveProperty('refusal', 'Submissions are locked.');
      await lock(false);
      await openPages(`/home/assign/${LOGBOOK}/edit;courseId=${COURSE}`);
      await expect.element(page.getByRole('textbox')).toHaveTextContent('Forty limpets.');
      await page.getByRole('button', { name: 'Save' }).click();
      await eventually(async () => expect((await submission()).text).toBe('<p>Forty limpets.</p>'));
    });
  });

  describe('that was changed on the site meanwhile', () => {
    it('is not overwritten before the user has decided', async () => {
      await open(LOGBOOK);
      const { found } = await submission();
      CoreApp.instance.setForceOffline(true);
      // The version is passed explicitly because the site can't be read while offline: handIn()
      // would otherwise base the text on no submission at all.
      await handIn('<p>Written on the boat.</p>', { basedOn: versionOfSubmission(found) });
      CoreApp.instance.setForceOffline(false);
      await writeElsewhere('<p>Written at home.</p>');

      const { warnings } = await AddonModAssignSync.instance.syncAssign(assign.id);
      expect(warnings).toEqual(['This submission was changed on the site in the meantime.']);
      expect((await submission()).text).toBe('<p>Written at home.</p>');

      const view = await readSubmissionView({ courseId: COURSE, moduleId: LOGBOOK });
      expect(view.isConflict).toBe(true);
      // The second part has no text, so textOf gives an empty string for it.
      expect(view.pendingPlugins.map(textOf)).toEqual(['<p>Written on the boat.</p>', '']);
      // Deciding to overwrite holds only for the version that was on view. So this is the version
      // of the text from home, not the one on which the waiting work was based.
      const seen = versionOfSubmission(view.userSubmission);
      expect(await AddonModAssignSync.instance.sendAnyway(assign.id, view.pending!, seen)).toBe(undefined);
      expect((await submission()).text).toBe('<p>Written on the boat.</p>');
    });

    it('goes to no other team than the one it was written for', async () => {
      await open(PROMISE);
      await demo.control({ activity: { id: PROMISE, settings: { team: 1 } } });
      // Read before the student changes teams. Afterwards it would describe the red boat, and
      // there would be no conflict to find.
      const basedOn = versionOfAttempt((await onSite()).lastattempt);
      await demo.control({ moveToGroup: { username: 'student', group: RED_BOAT } });
      await handIn('<p>The blue boat never litters.</p>', { basedOn });
      // The new team must still have nothing. Only after the user has agreed, with the version of
      // the attempt as it is now, does the text go to it.
      expect((await onSite()).lastattempt).not.toHaveProperty('teamsubmission');
      const { isConflict, pending } = await readSubmissionView({ courseId: COURSE, moduleId: PROMISE });
      expect(isConflict).toBe(true);
      await AddonModAssignSync.instance.sendAnyway(assign.id, pending!, versionOfAttempt((await onSite()).lastattempt));
      expect((await onSite()).lastattempt?.teamsubmission?.status).toBe('submitted');
    });

    it('by the device itself, whose answer got lost, is nobody else’s', async () => {
      await open(LOGBOOK);
      const { found } = await submission();
      const basedOn = versionOfSubmission(found);
      // The site does the work, and then can't be reached any more.
      await demo.control({
        faults: [
          { kind: 'lost', function: SAVE },
          { kind: 'refuse', function: STATUS, skip: 2, times: 0 },
        ],
      });
      // `skip: 2` lets two readings pass: the one in handIn() and the one before the work is sent.
      // The check after the lost answer is then refused, so the app can't tell whether the text
      // has arrived, and notes that.
      expect(await handIn('<p>Monday.</p>', { basedOn })).toMatchObject({ maybeSent: true });
      CoreApp.instance.setForceOffline(true);
      // Still based on the version before "Monday.", though the site holds that text by now. The
      // sync has to recognise it as the device's own work and raise no conflict.
      await handIn('<p>Monday and Tuesday.</p>', { basedOn });
      CoreApp.instance.setForceOffline(false);
      await demo.control({ clearFaults: true });

      expect(await AddonModAssignSync.instance.syncAssign(assign.id)).toMatchObject({ updated: true, warnings: [] });
      expect((await submission()).text).toBe('<p>Monday and Tuesday.</p>');
    });

    it('by the device itself, which could not read the site since, is nobody else’s', async () => {
      await open(LOGBOOK);
      // Differs from the test before in that SAVE is answered. Only the reading after it fails, so
      // the device knows that its work was taken, but not which version the site has now.
      const { found } = await submission();
      // The first reading comes before the work is sent.
      await demo.control({ faults: [{ kind: 'refuse', function: STATUS, skip: 2, times: 0 }] });
      await handIn('<p>Monday.</p>', { basedOn: versionOfSubmission(found) });
      await openPages(`/home/assign/${LOGBOOK}/edit;courseId=${COURSE}`);
      await expect.element(page.getByRole('textbox')).toHaveTextContent('Monday.');
      await page.getByRole('textbox').fill('Monday and Tuesday.');
      await page.getByRole('button', { name: 'Save' }).click();
      await eventually(async () =>
        expect(await AddonModAssignOffline.instance.getSubmission(assign.id)).toMatchObject({
          data: { plugindata: { onlinetext_editor: { text: '<p>Monday and Tuesday.</p>' } } },
        }),
      );
      // Saving on the page goes on after the text is stored. It has to end while the fault still
      // holds, so that it is the sync below that sends the text.
      await workIsDone();
      await demo.control({ clearFaults: true });
      expect(await AddonModAssignSync.instance.syncAssign(assign.id)).toMatchObject({ warnings: [] });
      expect((await submission()).text).toBe('<p>Monday and Tuesday.</p>');
    });
  });

  describe('is submitted for grading', () => {
    it.each([
      { site: 'loses its answer', kind: 'lost', works: true },
      { site: 'ends the connection', kind: 'refuse', works: false },
    ] as const)('or not, and the user hears which: the site $site', async ({ kind, works }) => {
      await open(LOGBOOK);
      await demo.control({ faults: [{ kind, function: 'mod_assign_submit_for_grading' }] });
      const submitting = AddonModAssign.instance.submitForGrading(assign.id, true);
      // A lost answer must not look like a failure: the app finds the work submitted and the
      // promise resolves. After a refused connection the work is still a draft, and the caller has
      // to hear of it.
      await (works ? expect(submitting).resolves.toBe(undefined) : expect(submitting).rejects.toThrow());
      expect((await submission()).status).toBe(works ? 'submitted' : 'draft');
    });

    it('by a team when all have agreed', async () => {
      await open(CHART);
      await AddonModAssign.instance.submitForGrading(assign.id, false);
      const { lastAttempt, userSubmission, membersToSubmit, groupName } = await readSubmissionView({
        courseId: COURSE,
        moduleId: CHART,
      });
      // One member's consent isn't enough: the submission stays a draft, this student can't submit
      // again, and the four others are listed as still to agree.
      expect([groupName, userSubmission?.status, lastAttempt?.cansubmit]).toEqual(['Blue boat', 'draft', false]);
      expect(membersToSubmit.map(({ user }) => user?.id)).toEqual([7, 9, 11, 13]);
    });

    it('by nobody who has not seen what the team changed', async () => {
      await open(CHART);
      await openPages(`/home/assign/${CHART}`);
      const submit = page.getByRole('button', { name: 'Submit assignment' });
      await expect.element(submit).toBeVisible();
      await demo.control({ advance: 60 });
      // Omar belongs to the same team, so this changes the very submission that the open page
      // shows in its older form.
      await writeElsewhere('<p>The reef was wrong.</p>', 'omar');
      await submit.click();
      await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
      await expect.element(page.getByText(/Your team changed this submission/)).toBeVisible();
      await expect.element(page.getByText('The reef was wrong.')).toBeVisible();
      // The change has to be noticed before the request goes out. Afterwards it would be too late,
      // as the student would have agreed to a text they never saw.
      expect(await calls('mod_assign_submit_for_grading')).toBe(0);
    });

    it('only in the account in which it was asked for', async () => {
      const other = demoSite();
      // The other account is set up first, so that open() leaves its own site as the current one
      // and in `demo`.
      await signIn(other);
      await open(CHART);
      await openPages(`/home/assign/${CHART}`);
      // Slow readings of the status leave time to change the account between the confirmation and
      // the sending.
      await demo.control({ faults: [{ kind: 'slow', function: STATUS, delay: 700, times: 0 }] });
      await page.getByRole('button', { name: 'Submit assignment' }).click();
      await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
      await expect.poll(() => calls(STATUS)).toBeGreaterThan(0);
      await signIn(other);
      // calls() asks the site in `demo`, where the button was pressed. The request has to arrive
      // there, although the other account is the current one by now.
      await expect.poll(() => calls('mod_assign_submit_for_grading')).toBe(1);
    });

    it('again, with what the last attempt held', async () => {
      await open(AGAIN);
      await demo.control({ faults: [{ kind: 'lost', function: 'mod_assign_copy_previous_attempt' }] });
      await AddonModAssign.instance.copyPreviousAttempt(assign.id);
      expect(await submission()).toMatchObject({
        text: '<p>Twelve anemones, nine whelks.</p>',
        found: { attemptnumber: 1 },
      });
    });
  });

  it('is edited with all languages of its text', async () => {
    await open(REPORT);
    const both = '<p><span lang="en" class="multilang">Sea</span><span lang="de" class="multilang">Meer</span></p>';
    await handIn(both);
    await openPages(`/home/assign/${REPORT}/edit;courseId=${COURSE}`);
    // The editor needs the text with both languages, whereas the view below shows only one. If the
    // editor were given the filtered text, saving it would delete the other language.
    await expect.element(page.getByRole('textbox')).toHaveTextContent('SeaMeer');
    const { plugins } = await readSubmissionView({ courseId: COURSE, moduleId: REPORT });
    expect(plugins.map(textOf).join('')).toBe('<p>Sea</p>');
  });

  it.each([
    { username: 'student', userId: 3 },
    { username: 'teacher', userId: 6 },
  ])('is there without a network once it was downloaded, for the $username', async ({ username, userId }) => {
    await open(REPORT, username);
    const module = await CoreCourse.instance.getModule(REPORT, COURSE);
    // Written by the student in both cases, and before the download, which otherwise couldn't
    // contain it.
    await writeElsewhere('<p>Forty limpets.</p>');
    await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
    await demo.control({ faults: [{ kind: 'refuse', times: 0 }] });
    // With the connection refused and the app offline as well, whatever is read below has to come
    // from the device.
    CoreApp.instance.setForceOffline(true);

    const view = await readSubmissionView({ courseId: COURSE, moduleId: REPORT, submitId: userId });
    expect(view.plugins.map(textOf).join()).toContain(username === 'student' ? 'Forty limpets' : 'anemones');
    // The student looks at their own work and gets no grading part at all; the teacher looks at
    // the work of user 6 and may grade it even now.
    expect(view.grading?.canSave).toBe(username === 'teacher' ? true : undefined);
  });

  describe('is graded', () => {
    // The site has a grade before the page that sent it is done.
    afterEach(() => workIsDone());

    // Grades as the page would. With `seen`, the grade rests on an earlier reading; without it,
    // the status is read first, which costs one more request for STATUS. `more` is spread last and
    // so replaces fields of the form, such as the attempt number.
    const grade = async (
      points: string,
      seen?: AddonModAssignSubmissionStatus,
      more: Record<string, string> = {},
      userId = OMAR,
    ) => {
      const { feedback, lastattempt } = seen ?? (await onSite(userId));
      const comment = {
        'assignfeedbackcomments_editor[text]': '<p>Fine.</p>',
        'assignfeedbackcomments_editor[format]': '1',
      };
      const form = {
        grade: points,
        attemptnumber: '0',
        addattempt: '0',
        applytoall: '0',
        workflowstate: '',
        ...comment,
        ...more,
      };
      // Gives true when the grade has reached the site and false when it waits on the device. Two
      // versions go along: `basedOn` reveals a grade that somebody else gave meanwhile,
      // `gradedWork` a submission that has changed. For a team, it is the team's submission that
      // counts.
      return AddonModAssignSync.instance.saveGrade(assign.id, {
        userId,
        courseId: COURSE,
        form,
        basedOn: versionOfGrade(feedback),
        gradedWork: versionOfSubmission(lastattempt?.teamsubmission ?? lastattempt?.submission),
      });
    };

    it('by nobody who only looks at it, unless the grade is to hold for newer work', async () => {
      await open(REPORT, 'teacher');
      // Opens the submission and leaves with "Done", without touching the grade.
      const look = async () => {
        await openPages(`/home/assign/${REPORT}/submission/${OMAR};courseId=${COURSE}`);
        await page.getByRole('button', { name: 'Done' }).click();
      };
      await look();
      await grade('60');
      await demo.control({ advance: 60 });
      await writeElsewhere('<p>Forty-one limpets.</p>', 'omar');
      await look();
      await page.getByRole('alertdialog').getByRole('button', { name: 'Not now' }).click();
      // The one call is that of grade('60'): neither looking nor "Not now" has sent anything.
      // "Keep grade" makes it two, with the same 60 now given for the newer work.
      expect(await calls(GRADE)).toBe(1);
      await look();
      await page.getByRole('alertdialog').getByRole('button', { name: 'Keep grade' }).click();
      await eventually(async () => expect(await calls(GRADE)).toBe(2));
      expect((await onSite(OMAR)).feedback).toMatchObject({ grade: { grade: '60.00000' } });
    });

    // `come` is what happens while the teacher has 60 in the field, `shown` what the page then
    // displays of it, and `left` the grade that must survive the first tap on "Done". The second
    // tap replaces it with 60.
    it.each([
      { what: 'over a grade', come: () => grade('80'), shown: /^80/, left: '80.00000' },
      {
        what: 'for newer work',
        come: () => writeElsewhere('<p>Forty-one.</p>', 'omar'),
        shown: 'Forty-one.',
        left: '77.00000',
      },
    ])('never $what that came while the teacher was entering one', async ({ come, shown, left }) => {
      await page.viewport(1024, 768);
      // The size belongs to the browser page and not to the test, so it has to be put back for the
      // tests that follow.
      onTestFinished(() => page.viewport(414, 896));
      await open(REPORT, 'teacher');
      await openPages(`/home/assign/${REPORT}/submission/${OMAR};courseId=${COURSE}`);
      await page.getByRole('textbox', { name: /Grade/ }).fill('60');
      await demo.control({ advance: 60 });
      await come();
      // Something else was sent by itself.
      CoreEvents.trigger(
        AddonModAssignSyncProvider.AUTO_SYNCED,
        { assignId: assign.id },
        CoreSites.instance.getCurrentSiteId(),
      );
      // Waits until the page has read anew. From here on it holds the newest data, while the 60
      // was begun under older ones: the warning must still come.
      await expect.element(page.getByText(shown)).toBeVisible();
      const save = page.getByRole('button', { name: 'Done' });
      const graded = async () => (await onSite(OMAR)).feedback?.grade?.grade;
      await save.click();
      await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
      expect(await graded()).toBe(left);
      // Now the teacher knows.
      await save.click();
      await eventually(async () => expect(await graded()).toBe('60.00000'));
    });

    it('never for newer work that came while the app was closed, with the grade still to be saved', async () => {
      await open(REPORT, 'teacher');
      await grade('77');
      const address = `/home/assign/${REPORT}/submission/${OMAR};courseId=${COURSE};showGrade=true`;
      const before = await openPages(address);
      await page.getByRole('textbox', { name: /Grade/ }).fill('60');
      // Stands for closing the app with the 60 typed but not saved. The entry has to survive
      // together with the version it was made for; otherwise the newer work would pass unnoticed
      // after opening again.
      before.destroy();
      await demo.control({ advance: 60 });
      await writeElsewhere('<p>Forty-one limpets.</p>', 'omar');

      await openPages(address);
      await expect.element(page.getByRole('textbox', { name: /Grade/ })).toHaveValue('60');
      await page.getByRole('button', { name: 'Done' }).click();
      await expect.element(page.getByText(/This submission was changed/)).toBeVisible();
      expect((await onSite(OMAR)).feedback).toMatchObject({ grade: { grade: '77.00000' } });
    });

    it('and what the site refuses after the teacher has left is there to be read', async () => {
      await open(REPORT, 'teacher');
      // Opened first, so that there is a page to go back to, on which the message at the end can
      // appear.
      await openPages(`/home/assign/${REPORT}`);
      const place = { moduleId: REPORT, submitId: OMAR, courseId: COURSE, showGrade: true };
      await CoreNavigator.instance.push('AddonModAssignSubmissionReviewPage', place);
      await page.getByRole('textbox', { name: /Grade/ }).fill('60');
      await writeElsewhere('<p>Forty-one limpets.</p>', 'omar');
      // The slow answer leaves time to go back before the refusal is known.
      await demo.control({ faults: [{ kind: 'slow', delay: 1500, function: STATUS }] });
      await page.getByRole('button', { name: 'Done' }).click();
      const kept = () => AddonModAssignOffline.instance.getGrade(assign.id, OMAR);
      // Going back any earlier could come before the grade is stored, and the test would be about
      // something else.
      await eventually(async () => expect(await kept()).toBeDefined());
      await CoreNavigator.instance.back();
      await eventually(async () =>
        expect(await kept()).toMatchObject({
          refusal: expect.stringContaining('changed'),
          data: { form: { grade: '60' } },
        }),
      );
      await expect.element(page.getByText(/changes that haven't been sent yet/)).toBeVisible();
    });

    it('without taking back that the grade was released meanwhile', async () => {
      await open(BOAT, 'teacher');
      const seen = await onSite(YUKI);
      CoreApp.instance.setForceOffline(true);
      // The form carries the workflow state of the time it was filled in. The site moves on to
      // "released" before it is sent; the sync has to deliver the 60 without setting the state
      // back.
      await grade('60', seen, { workflowstate: 'inmarking' }, YUKI);
      CoreApp.instance.setForceOffline(false);
      await demo.control({ submission: { username: 'yuki', activity: BOAT, workflow: 'released' } });
      await AddonModAssignSync.instance.syncAssign(assign.id);
      expect(await onSite(YUKI)).toMatchObject({
        lastattempt: { gradingstatus: 'released' },
        feedback: { grade: { grade: '60.00000' } },
      });
    });

    describe('and that opens a new attempt', () => {
      // Attempts count from 0: the form grades the second one and asks for a third, which will
      // have the number 2.
      const again = { attemptnumber: '1', addattempt: '1' };
      async function openAgain(settings = {}) {
        await open(AGAIN, 'teacher');
        await demo.control({ activity: { id: AGAIN, settings } });
        await writeElsewhere('<p>Once more.</p>');
      }

      // In the last row nobody asks for a new attempt: 20 is below the pass grade of 50, and with
      // "untilpass" the site opens one by itself. In the first two rows `addattempt` does it.
      it.each([
        { what: 'a grade', points: '70', more: again },
        { what: 'only a comment', points: '', more: again },
        { what: 'a grade that is too low', points: '20', more: { attemptnumber: '1' }, reopen: 'untilpass' },
      ])('once, when the answer got lost: $what', async ({ points, more, reopen = 'manual' }) => {
        await openAgain({ reopen, pass: 50 });
        await demo.control({ faults: [{ kind: 'lost', function: GRADE }] });
        expect(await grade(points, undefined, more, MAYA)).toBe(true);
        expect(await calls(GRADE)).toBe(1);
        // Sending again would not be harmless here, since the attempt graded is no longer the
        // newest one. Number 2 and a single call show that the app has recognised its own work.
        expect((await onSite(MAYA)).lastattempt?.submission).toMatchObject({ attemptnumber: 2, status: 'reopened' });
      });

      it('also when the teacher changes it before anybody can know that it has arrived', async () => {
        await openAgain();
        const seen = await onSite(MAYA);
        await demo.control({
          faults: [
            { kind: 'lost', function: GRADE },
            { kind: 'refuse', function: STATUS, skip: 1, times: 0 },
          ],
        });
        expect(await grade('70', seen, again, MAYA)).toBe(false);
        // The 70 has arrived, but the app can't know. The 75 takes its place on the device and
        // still means attempt 1. After the sync that attempt has 75, and the newest is number 2:
        // the correction has opened no further attempt.
        expect(await grade('75', seen, again, MAYA)).toBe(false);
        await demo.control({ clearFaults: true });
        expect(await AddonModAssignSync.instance.syncAssign(assign.id)).toMatchObject({ warnings: [] });
        const [own] = await AddonModAssign.instance.getGrades(assign.id, {
          readingStrategy: ReadingStrategy.OnlyNetwork,
        });
        expect(own).toMatchObject({ userid: MAYA, attemptnumber: 1, grade: '75.00000' });
        expect((await onSite(MAYA)).lastattempt?.submission?.attemptnumber).toBe(2);
      });
    });

    it('one after the other without a network, where each grade is for the whole team', async () => {
      await open(CHART, 'teacher');
      // Both are read before anything is sent. The 60 for the whole team then changes the grade of
      // user 9 too, which must not block the 65 as if a stranger had graded. As the later one, the
      // 65 is left for all.
      const seen = [await onSite(OMAR), await onSite(9)];
      CoreApp.instance.setForceOffline(true);
      await grade('60', seen[0], { applytoall: '1' });
      await grade('65', seen[1], { applytoall: '1' }, 9);
      CoreApp.instance.setForceOffline(false);
      expect(await AddonModAssignSync.instance.syncAssign(assign.id)).toMatchObject({ gradesBlocked: [] });
      expect((await onSite(OMAR)).feedback).toMatchObject({ grade: { grade: '65.00000' } });
    });

    it('once, also when the answer of the site got lost', async () => {
      await open(REPORT, 'teacher');
      await demo.control({ faults: [{ kind: 'lost', function: GRADE }] });
      expect(await grade('81.5')).toBe(true);
      // The grade was stored although its answer got lost, so the app must find it on the site and
      // leave it at one call.
      expect(await calls(GRADE)).toBe(1);
      expect((await onSite(OMAR)).feedback).toMatchObject({ grade: { grade: '81.50000' } });
    });

    it('without a network, but never over the grade of somebody else', async () => {
      await open(REPORT, 'teacher');
      const seen = await onSite(OMAR);
      CoreApp.instance.setForceOffline(true);
      expect(await grade('60', seen)).toBe(false);
      CoreApp.instance.setForceOffline(false);
      const { grading } = await readSubmissionView({ courseId: COURSE, moduleId: REPORT, submitId: OMAR });
      // The waiting grade and its comment are shown in the form, although the site has neither.
      expect([grading?.form.grade(), grading?.editablePlugins.map(textOf)]).toEqual(['60', ['<p>Fine.</p>']]);
      const { submissions } = await AddonModAssign.instance.getSubmissions(assign.id, {});
      const { rows } = await readSubmissionRows(assign, submissions, 0);
      expect(rows.find(({ id }) => id === OMAR)?.gradingStatusTranslationId).toBe('addon.mod_assign.gradenotsynced');

      const form = new URLSearchParams({
        grade: '95',
        attemptnumber: '0',
        addattempt: '0',
        applytoall: '0',
        workflowstate: '',
        'assignfeedbackcomments_editor[text]': '',
        'assignfeedbackcomments_editor[format]': '1',
      });
      // The site expects JSON that holds a single string, the form in URL encoding. That is why
      // the form is turned into a string first and then quoted.
      const args = { assignmentid: assign.id, userid: OMAR, jsonformdata: JSON.stringify(String(form)) };
      await elsewhere('admin', GRADE, args);
      // The admin's 95 isn't the grade that the teacher had seen, so the 60 is held back and the
      // user is named as blocked.
      expect(await AddonModAssignSync.instance.syncAssign(assign.id)).toMatchObject({ gradesBlocked: [OMAR] });
      expect((await onSite(OMAR)).feedback).toMatchObject({ grade: { grade: '95.00000' } });
      // The site has a grade, yet the row must still be among those that need grading, or the
      // teacher would not come upon the blocked one.
      const toDo = await readSubmissionRows(assign, submissions, 0, AddonModAssignProvider.NEED_GRADING);
      expect(toDo.rows.map(({ id }) => id)).toContain(OMAR);
    });

    it('only as the teacher has read it', async () => {
      await open(REPORT, 'teacher');
      const seen = await onSite(OMAR);
      await writeElsewhere('<p>Forty-one limpets.</p>', 'omar');
      // With a network the teacher hears at once that the work has changed, and the old grade
      // stays as it was. The same 60 without `seen` is based on a new reading and is accepted.
      await expect(grade('60', seen)).rejects.toThrow('This submission was changed');
      expect((await onSite(OMAR)).feedback).toEqual(seen.feedback);
      expect(await grade('60')).toBe(true);
    });

    it('under hidden names', async () => {
      await open(LETTER, 'teacher');
      const { submissions } = await AddonModAssign.instance.getSubmissions(assign.id, {});
      const { rows } = await readSubmissionRows(assign, submissions, 0, 'needgrading');
      expect(rows.map(({ id, userfullname, profileimageurl }) => [id, userfullname, profileimageurl])).toEqual([
        [OMAR, undefined, undefined],
        [13, undefined, undefined],
      ]);
      // With names and pictures hidden, this number is what tells the rows apart for the teacher,
      // so the two must differ.
      expect(new Set(rows.map(({ blindid }) => blindid)).size).toBe(2);
    });
  });
});
