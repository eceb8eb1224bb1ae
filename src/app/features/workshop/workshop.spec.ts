/*
 * Runs the workshop code against a demo site, which can be told to lose answers, refuse calls, be
 * slow or change its settings. A test first calls open, which signs in and fills the shared demo
 * and workshop that the helpers read. It then acts through the services, the forms or a real page,
 * and compares what the app shows with what the site holds. Saving gives true when the site has
 * the work and false when it still waits on the device, and many checks rest on that difference.
 */
import { inputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreContentLinks } from '@/core/content-links/services/delegate';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import type { DeviceFileEntry } from '@/device/file';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { getRefusedWork } from '@/services/sync/refused-work';
import { CoreApp, CoreFile, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually, found } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { strategyHandlers } from './handlers/strategies';
import { AddonModWorkshopSubmissionPage } from './pages/submission/submission';
import { AddonModWorkshopAssessmentEditor } from './services/assessment-editor';
import { AddonModWorkshopEvaluationForm } from './services/evaluation';
import { readEditedSubmission } from './services/submission-editor';
import { AddonModWorkshop } from './services/workshop';
import { AddonModWorkshopHelper } from './services/workshop-helper';
import { AddonModWorkshopOffline } from './services/workshop-offline';
import type { AddonModWorkshopWorkshop } from './services/workshop-records';
import { AddonModWorkshopSync } from './services/workshop-sync';
import { downloadWorkshop } from './services/workshop-download';
import { prepareToWrite, readAssessmentView, readIndexView, readSubmissionView } from './services/workshop-views';
import { AddonModWorkshopModule } from './workshop.module';

const COURSE = 20;
const MAYA = 3;
/**
 * From here on these are course module ids, which open takes. Sync and the offline store want
 * workshop.id instead.
 */
const REPORTS = 2180;
const STORY = 2181;
const KNOT = 2182;
const SENTENCE = 2183;
const LIST = 2184;
const WAVE = 2186;
const LETTERS = 2187;

/**
 * Names the call both for the faults and for the counting, so the two can't drift apart.
 */
const ADD = 'mod_workshop_add_submission';

describe('a workshop', () => {
  setUpClient(withFeatures(AddonModWorkshopModule));

  let demo: DemoSite;
  let workshop: AddonModWorkshopWorkshop;

  // Has to come first in a test, since the helpers use what it sets.
  async function open(cmId: number, username?: string): Promise<void> {
    demo = demoSite();
    await signIn(demo, username);
    workshop = await AddonModWorkshop.instance.getWorkshop(COURSE, cmId);
    // Forgets the requests of signing in and of finding the workshop, so that calls counts just
    // what the test itself causes.
    await demo.control({ clearRequests: true });
  }

  /** As its screen does it. */
  async function index(options = {}) {
    // The options go to the reading alone. Passing onSite makes it ask the network, which tells
    // what the site really holds and not what the device remembers.
    const view = await readIndexView({ id: workshop.coursemodule }, COURSE, { group: 0, page: 0 }, options);
    await prepareToWrite(view);
    return view;
  }
  // Gives the constructor a context in which inject works; a plain new in a test has none.
  const evaluationForm = (kind: 'submission' | 'assessment') =>
    TestBed.runInInjectionContext(() => new AddonModWorkshopEvaluationForm(kind));
  const onSite = { readingStrategy: ReadingStrategy.OnlyNetwork };
  // One request can carry several functions, so they are flattened before counting. The count
  // starts at the last clearing, which open does.
  const calls = async (name: string) =>
    (await demo.requests()).flatMap(({ functions }) => functions).filter((one) => one.name === name).length;
  // Changes the phase on the site behind the back of the app, which still goes by what it read
  // before.
  const toPhase = (phase: number) => demo.control({ activity: { id: workshop.coursemodule, settings: { phase } } });

  // Reads a fresh form for each call, so it starts from the newest known version. Tests about an
  // outdated form must keep the object from readEditedSubmission themselves.
  async function handIn(title: string, text: string, files?: DeviceFileEntry[]) {
    const edited = await readEditedSubmission(workshop);
    return edited.save(title, text, files, undefined);
  }

  /** The site does the work, and then can't be reached any more. */
  async function loseFirstAnswer(): Promise<void> {
    const reading = 'mod_workshop_get_submissions';
    // The reading fault skips the first calls, so the form can still be opened and the work sent.
    // Later readings fail, which keeps the app from finding out whether the work arrived. The
    // faults stay until a test clears them.
    await demo.control({
      faults: [
        { kind: 'lost', function: ADD },
        { kind: 'refuse', function: reading, skip: 2, times: 0 },
      ],
    });
    // The site has the work, but the app can't know that and must keep it as unsent.
    expect(await handIn('Fog', '<p>We waited.</p>')).toBe(false);
    // Still a single call: sending again on a mere guess could hand the work in twice.
    expect(await calls(ADD)).toBe(1);
  }

  describe('gets a submission', () => {
    // Both cases end with one submission on the site, and the number of calls tells how. After a
    // lost answer the app finds its work there and sends nothing more, so 1; after a refused
    // connection nothing had arrived, so it sends again, which makes 2.
    it.each([
      { site: 'does the work and loses its answer', fault: { kind: 'lost' }, sent: 1 },
      { site: 'ends the connection', fault: { kind: 'refuse' }, sent: 2 },
    ] as const)('once and whole when the site $site', async ({ fault, sent }) => {
      await open(STORY);
      await demo.control({ faults: [{ ...fault, function: ADD }] });
      const file = await CoreFile.instance.writeFile('tmp/picked/crew.txt', 'A gull');
      expect(await handIn('Fog & fish', '<p>We waited.</p>', [file])).toBe(true);

      const { submission, hasOffline } = await index(onSite);
      // The site gives the title back escaped: "Fog & fish" returns as "Fog &#38; fish". A
      // comparison of the raw texts would not recognise the app's own work.
      expect([hasOffline, submission]).toMatchObject([
        false,
        { title: 'Fog &#38; fish', content: '<p>We waited.</p>', attachmentfiles: [{ filename: 'crew.txt' }] },
      ]);
      expect(await calls(ADD)).toBe(sent);
    });

    it('of which only the look was changed, also after a failure', async () => {
      await open(STORY);
      await handIn('Fog', '<p>We waited.</p>');
      await demo.control({ faults: [{ kind: 'refuse', function: 'mod_workshop_update_submission' }] });
      // Without tags the old and the new text read the same. If the app compared just the words
      // after the refused update, it would take the old version for the new one and never send the
      // bold type.
      expect(await handIn('Fog', '<p><b>We</b> waited.</p>')).toBe(true);
      expect((await index(onSite)).submission).toMatchObject({ content: '<p><b>We</b> waited.</p>' });
    });

    it('twice from the same form, also where its title looks like markup', async () => {
      await open(STORY);
      const edited = await readEditedSubmission(workshop);
      // Keeps one form for both saves. The second must accept what the first one left on the site
      // as its own, although a title with "<b>" and a bare "<" may come back in another shape.
      const save = (text: string) => edited.save('The <b> of < 5 words', text, undefined, undefined);
      expect([await save('<p>We waited.</p>'), await save('<p>We sang.</p>')]).toEqual([true, true]);
    });

    it('that was changed twice on the way, once', async () => {
      await open(STORY);
      await loseFirstAnswer();
      CoreApp.instance.setForceOffline(true);
      // The site already holds "We waited." from the first try, while the device now holds a later
      // text and has never seen a confirmation.
      expect(await handIn('Fog', '<p>We waited for hours.</p>')).toBe(false);
      CoreApp.instance.setForceOffline(false);
      await demo.control({ clearFaults: true });
      // No warning may come up: the version found on the site is an earlier one by the same author
      // from this device, not a change made elsewhere.
      expect(await AddonModWorkshopSync.instance.sync(workshop.id)).toMatchObject({ updated: true, warnings: [] });
      expect((await index(onSite)).submission).toMatchObject({ content: '<p>We waited for hours.</p>' });
    });

    it('twice, also when the site could not be read in between', async () => {
      await open(STORY);
      // Reads the view while the site still answers, before the fault below makes later readings
      // fail.
      await index();
      await demo.control({
        faults: [{ kind: 'refuse', function: 'mod_workshop_get_submissions', skip: 2, times: 0 }],
      });
      await handIn('Fog', '<p>We waited.</p>');
      const edited = await readEditedSubmission(workshop);
      // The site can't be asked here, so the form has to open with what was just saved and not
      // with an older remembered state.
      expect(edited.content).toBe('<p>We waited.</p>');
      await demo.control({ clearFaults: true });
      expect(await edited.save('Fog', '<p>We waited for hours.</p>', undefined, undefined)).toBe(true);
    });

    it('over one from another device only when its author has read that', async () => {
      await open(STORY);
      await handIn('Fog', '<p>We waited.</p>');
      // Both forms are read before either is saved, so they start from the same version.
      const [phone, tablet] = [await readEditedSubmission(workshop), await readEditedSubmission(workshop)];
      await tablet.save('Fog', '<p>We waited for hours.</p>', undefined, undefined);
      // A function and not a promise, because the same attempt is made twice below with different
      // results.
      const save = () => phone.save('Fog', '<p>We sang.</p>', undefined, undefined);
      await expect(save()).rejects.toThrow('changed on the site');
      // The refusal hands over the other version, title first and then text, both as HTML to show
      // to the author.
      expect(phone.other()).toEqual(['<p>Fog</p>', '<p>We waited for hours.</p>']);
      expect((await index()).submission).toMatchObject({ content: '<p>We waited for hours.</p>' });
      // The same call succeeds now, because the failed attempt has made the other version known to
      // this form. Before that it would have overwritten something unread.
      expect(await save()).toBe(true);
      expect((await index()).submission).toMatchObject({ content: '<p>We sang.</p>' });
    });

    it('not after its phase has ended, and its author can still read it', async () => {
      await open(STORY);
      // Needed before going offline: the form and the view below have to come from what was read
      // here.
      await index();
      CoreApp.instance.setForceOffline(true);
      expect(await handIn('Fog < rain', '<p>We waited.</p>')).toBe(false);
      // The device escapes the title as the site would, "<" becoming "&lt;", so that waiting work
      // and work from the site can be shown in the same way.
      expect((await index()).submission).toMatchObject({
        title: 'Fog &lt; rain',
        offline: true,
      });
      CoreApp.instance.setForceOffline(false);
      // The phase ends after the work was written but before it is sent, so it is the sync that
      // meets the refusal.
      await toPhase(30);

      const { warnings } = await AddonModWorkshopSync.instance.sync(workshop.id);
      expect(warnings).toEqual(['You can’t submit your work now']);
      expect((await index()).submission).toBe(undefined);
      // The refused work has left the workshop but is kept elsewhere with its title and text, so
      // the author loses nothing.
      expect((await getRefusedWork()).map(({ entry }) => entry.about)).toMatchObject([
        { cmId: STORY, written: ['<p>Fog &lt; rain</p>', '<p>We waited.</p>'] },
      ]);
    });

    it('that nobody has sent yet, and drops it without a word to the site', async () => {
      await open(STORY);
      await index();
      CoreApp.instance.setForceOffline(true);
      await handIn('Fog', '<p>We waited.</p>');
      const { submission } = await index();
      // True although there is no network: the work never left the device, so removing it there
      // settles the matter.
      expect(await AddonModWorkshop.instance.deleteSubmission(workshop, submission!)).toBe(true);
      expect(await AddonModWorkshopOffline.instance.getAll(workshop.id)).toEqual([]);
    });

    it('that nobody has sent yet, unless the site may have what it said before', async () => {
      await open(STORY);
      await index();
      await loseFirstAnswer();
      CoreApp.instance.setForceOffline(true);
      await handIn('Fog', '<p>We waited for hours.</p>');
      const { submission } = await index();
      // False this time, as the first version may have reached the site. Dropping just the waiting
      // text would leave that version there, so the deletion itself has to wait for the sync.
      expect(await AddonModWorkshop.instance.deleteSubmission(workshop, submission!)).toBe(false);
      CoreApp.instance.setForceOffline(false);
      await demo.control({ clearFaults: true });
      expect(await AddonModWorkshopSync.instance.sync(workshop.id)).toMatchObject({ warnings: [] });
      expect((await index(onSite)).submission).toBe(undefined);
    });

    it('and deletes it in their own account, also when another one is open by then', async () => {
      await open(STORY);
      await handIn('Fog', '<p>We waited.</p>');
      const { submission } = await index();
      // Slows a reading that the deletion depends on, so that it is still under way when the
      // account changes.
      await demo.control({
        faults: [{ kind: 'slow', function: 'mod_workshop_get_submission', delay: 2500, times: 0 }],
      });
      // Deliberately not awaited until the other account is open.
      const isGone = AddonModWorkshop.instance.deleteSubmission(workshop, submission!);
      await signIn(demoSite());
      await isGone;
      // The variable demo still means the site that open signed in to, so this looks for the
      // deletion there and not in the account opened later.
      expect(JSON.stringify(await demo.requests())).toContain('mod_workshop_delete_submission');
    });

    it('and keeps it when its author takes the deletion back', async () => {
      await open(STORY);
      await handIn('Fog', '<p>We waited.</p>');
      const { submission } = await index();
      CoreApp.instance.setForceOffline(true);
      // The deletion just waits on the device, and the view marks the submission as deleted
      // instead of leaving it out. That leaves something to take back.
      expect(await AddonModWorkshop.instance.deleteSubmission(workshop, submission!)).toBe(false);
      expect((await index()).submission?.deleted).toBe(true);
      await AddonModWorkshop.instance.undoDeleteSubmission(workshop, submission!.id);
      CoreApp.instance.setForceOffline(false);
      // If the waiting deletion had survived the undoing, this sync would carry it out.
      await AddonModWorkshopSync.instance.sync(workshop.id);
      expect((await index(onSite)).submission).toMatchObject({ title: 'Fog' });
    });
  });

  describe('is assessed', () => {
    // Opens the first assessment of the signed-in user with the handler that fits the strategy of
    // the workshop. The returned read opens a second, independent editor on the same assessment,
    // to compare what was stored with what was entered.
    async function edit(cmId: number) {
      await open(cmId);
      const { assessments } = await index();
      const handler = strategyHandlers.find(({ strategyName }) => strategyName === workshop.strategy);
      const read = () => AddonModWorkshopAssessmentEditor.open(workshop, assessments[0].id, handler, true);
      return { editor: await read(), read, assessmentId: assessments[0].id };
    }

    // In the rubric case chosenlevelid is the place of a level, not its id, since the ids are
    // known only once the form has been read. The loop in the test replaces it.
    it.each([
      {
        by: 'points, words and comments',
        cmId: REPORTS,
        answers: [{ grade: 9, peercomment: 'a < b\nand c' }, { grade: 3 }],
      },
      { by: 'comments alone', cmId: SENTENCE, answers: [{ peercomment: 'Salt & wind' }, { peercomment: 'none' }] },
      { by: 'counting mistakes', cmId: LIST, answers: [{ grade: -1, peercomment: 'Which?' }, { grade: 1 }] },
      { by: 'the levels of a rubric', cmId: KNOT, answers: [{ chosenlevelid: 0 }, { chosenlevelid: 1 }] },
    ])('by $by, and what was answered comes back as it was', async ({ cmId, answers }) => {
      const { editor, read } = await edit(cmId);
      // Nothing is filled in yet, so the check has to fail and name the missing answers.
      expect(editor.check()).toBe(false);
      expect(Object.keys(editor.errors())).toHaveLength(cmId === SENTENCE ? 3 : 2);

      answers.forEach((answer, n) => {
        const levels = editor.assessment.form.fields[n].fields;
        // For a rubric, place 1 becomes the levelid of the second level of that question. For the
        // other strategies this is false, which Object.assign skips.
        const level = 'chosenlevelid' in answer && { chosenlevelid: levels?.[answer.chosenlevelid!].levelid };
        Object.assign(editor.answers[n], answer, level);
      });
      editor.feedback.setValue('<p>Kind words.</p>');
      const picked = cmId === REPORTS ? [await CoreFile.instance.writeFile('tmp/picked/map.txt', 'Here')] : [];
      editor.files.push(...picked);
      editor.forgetErrors();
      expect(editor.errors()).toEqual({});
      expect(editor.check()).toBe(true);
      expect(await editor.save(false, undefined)).toBe(true);
      expect(editor.hasChanges()).toBe(false);
      // A newly opened editor must give the same answers, including the line break, "<" and "&" in
      // the comments, so nothing may be escaped twice or lost on the way.
      expect((await read()).answers).toEqual(editor.answers);
      expect((await read()).files).toHaveLength(picked.length);
      // The grade arrives as text with one decimal, as in "60.0".
      expect((await index(onSite)).assessments[0].grade).toMatch(/^\d+\.\d$/);
    });

    it('and can be saved once its form is there', async () => {
      await open(KNOT);
      const { assessments } = await index();
      const [{ id: assessmentId, submissionid: submissionId }] = assessments;
      // Holds back just the definition of the form, so the page is there for a while without it.
      await demo.control({
        faults: [{ kind: 'slow', function: 'mod_workshop_get_assessment_form_definition', delay: 1500, times: 0 }],
      });
      const params = { courseId: COURSE, cmId: KNOT, submissionId, assessmentId };
      const { nativeElement } = TestBed.createComponent(AddonModWorkshopSubmissionPage, {
        bindings: Object.entries(params).map(([name, value]) => inputBinding(name, () => value)),
      });
      const save = await found(() => nativeElement.querySelector('ion-header ion-button'));
      const isFormThere = () => !!nativeElement.querySelector('core-dynamic-component');
      // Looks at button and form together: a button that worked before the form is there would
      // save answers nobody could see.
      expect([save.disabled, isFormThere()]).toEqual([true, false]);
      await eventually(() => expect([save.disabled, isFormThere()]).toEqual([false, true]));
    });

    it('without a network, and never over what the reviewer did elsewhere', async () => {
      const { editor, read, assessmentId } = await edit(KNOT);
      // Picks the same level for each question, by its place in the list.
      const choose = (one: AddonModWorkshopAssessmentEditor, level: number) =>
        one.answers.forEach((answer, n) => {
          answer.chosenlevelid = one.assessment.form.fields[n].fields![level].levelid;
        });
      choose(editor, 0);
      CoreApp.instance.setForceOffline(true);
      expect(await editor.save(false, undefined)).toBe(false);
      // The device can't work out a grade, so none is shown until the site has the assessment.
      expect((await index()).assessments[0]).toMatchObject({ grade: undefined, offline: true });
      expect((await read()).answers).toEqual(editor.answers);
      CoreApp.instance.setForceOffline(false);

      // From here the test plays another device: it has a token of its own and talks to the site
      // directly, so the app learns nothing of the change.
      const { token } = await demo.signIn('student');
      const { site } = await AddonModWorkshop.instance.getAssessmentForm(workshop, assessmentId, onSite);
      // Takes the ids from the form as the site sends it. A name that is not there fails at once
      // instead of sending an empty value.
      const valueOf = (name: string) => site.fields.find((field) => field.name === name)!.value;
      const data = { nodims: '2', feedbackauthor: '', feedbackauthorformat: '1' } as Record<string, string>;
      [0, 1].forEach((n) => {
        data[`dimensionid__idx_${n}`] = valueOf(`dimensionid__idx_${n}`);
        data[`gradeid__idx_${n}`] = '0';
        // Picks the second level, while the device holds the first one, so the two versions really
        // differ.
        data[`chosenlevelid__idx_${n}`] = valueOf(`levelid__idx_${n}__idy_1`);
      });
      const body = new URLSearchParams({
        wsfunction: 'mod_workshop_update_assessment',
        wstoken: token,
        assessmentid: String(assessmentId),
      });
      // The web service takes a list of names and values, not an object. The three general entries
      // and three for each of two questions make nine, from data[0] to data[8].
      Object.entries(data).forEach(([name, value], place) => {
        body.set(`data[${place}][name]`, name);
        body.set(`data[${place}][value]`, value);
      });
      const url = `${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`;
      expect(await (await fetch(url, { method: 'POST', body })).json()).toMatchObject({ status: true });

      const { warnings } = await AddonModWorkshopSync.instance.sync(workshop.id);
      expect(warnings).toEqual(['This was changed on the site in the meantime.']);
      // The grade comes from the levels sent by the other device, so the waiting answers did not
      // replace them.
      expect((await index(onSite)).assessments[0].grade).toBe('60.0');
    });
  });

  describe('is evaluated by a teacher', () => {
    // Finds the submission by its title in the report of the teacher, as its id is not fixed in
    // this spec.
    async function openWave() {
      await open(WAVE, 'teacher');
      const { report } = await index();
      const submission = report!.grades.find(({ title }) => title === '白い波')!;
      return { submission, report };
    }

    it('who sees what everybody got, in points', async () => {
      const { submission, report } = await openWave();
      expect(submission).toMatchObject({
        submissiongrade: '48.0',
        reviewedbycount: 2,
        reviewerofcount: 1,
        author: { fullname: '由紀 田中' },
      });
      // Rows without an id are people who handed in nothing; they have to be in the report too.
      expect(report!.grades.filter(({ id }) => !id).length).toBeGreaterThan(3);
      // A link doesn't know the place in the report.
      const view = await readSubmissionView({ courseId: COURSE, cmId: WAVE, submissionId: submission.id }, {});
      expect(view.canAddFeedback).toBe(true);
      expect(view.submission.gradinggrade).toBe(submission.gradinggrade);
      expect([view.reviewedby.length, view.reviewerof.length]).toEqual([2, 2]);
    });

    it('and a grade of 0 in place of the computed one is a grade', async () => {
      const { submission } = await openWave();
      const form = evaluationForm('submission');
      await form.load(workshop, submission.id);
      form.group.patchValue({ grade: 0, text: 'Seen.', published: true });
      // The evaluation is done but its answer is lost, so save can give true only by finding it on
      // the site.
      await demo.control({ faults: [{ kind: 'lost', function: 'mod_workshop_evaluate_submission' }] });
      expect(await form.save(workshop, submission.id, undefined)).toBe(true);
      // A test for truth would drop the 0 and leave the computed grade. Plain text comes back as a
      // paragraph, "Seen." as "<p>Seen.</p>".
      expect(await AddonModWorkshop.instance.getSubmission(workshop, submission.id, onSite)).toMatchObject({
        submissiongradeover: '0.0',
        feedbackauthor: '<p>Seen.</p>',
        published: true,
      });
      const { showGrade } = AddonModWorkshopHelper.instance;
      // The number 0 and the text "0.0" are grades to show, while undefined, null and an empty
      // text mean there is none. The method is taken off its object first, so it must work without
      // this.
      expect([0, '0.0', undefined, null, ''].map(showGrade)).toEqual([true, true, false, false, false]);
    });

    it('who goes on in the same form after the first version has arrived', async () => {
      const { submission } = await openWave();
      const form = evaluationForm('submission');
      await form.load(workshop, submission.id);
      const save = (grade: number) => {
        form.group.patchValue({ grade });
        return form.save(workshop, submission.id, undefined);
      };
      CoreApp.instance.setForceOffline(true);
      // The second save replaces the first while both wait, so 61 is what the sync will send.
      expect([await save(60), await save(61)]).toEqual([false, false]);
      // A second form that starts from the waiting version, to be outdated later.
      const reopened = evaluationForm('submission');
      await reopened.load(workshop, submission.id);
      CoreApp.instance.setForceOffline(false);
      expect(await AddonModWorkshopSync.instance.sync(workshop.id)).toMatchObject({ updated: true, warnings: [] });
      // The form that wrote the waiting version must take it for its own once the site has it.
      // After this save the site holds 62, which the reopened form has not seen, so that one is
      // refused.
      expect(await save(62)).toBe(true);
      await expect(reopened.save(workshop, submission.id, undefined)).rejects.toThrow('changed on the site');
    });

    it('and keeps what stands in the form when the submission is deleted meanwhile', async () => {
      const { submission } = await openWave();
      const fixture = TestBed.createComponent(AddonModWorkshopSubmissionPage, {
        bindings: Object.entries({ courseId: COURSE, cmId: WAVE, submissionId: submission.id }).map(([name, value]) =>
          inputBinding(name, () => value),
        ),
      });
      const { nativeElement, componentInstance } = fixture;
      const isThere = () => !!nativeElement.querySelector('addon-mod-workshop-evaluation');
      await eventually(() => expect(isThere()).toBe(true));
      // Brackets reach members that the class does not make public. The text is typed but not
      // saved, so it exists nowhere but in this form.
      componentInstance['evaluation'].group.patchValue({ text: '<p>A fine wave.</p>' });
      await demo.elsewhere('teacher', 'mod_workshop_delete_submission', { submissionid: String(submission.id) });
      await componentInstance['screen'].refresh();
      expect(componentInstance['screen'].failure()).toMatchObject({ errorcode: 'invalidrecord' });
      // Lets the template react to the failure first; without the wait the check could pass on the
      // old picture.
      await fixture.whenStable();
      expect(isThere()).toBe(true);
    });

    it('but not over what another teacher has said meanwhile', async () => {
      const { submission } = await openWave();
      const [assessment] = await AddonModWorkshop.instance.getSubmissionAssessments(workshop, submission.id);
      const forms = [0, 1].map(() => evaluationForm('assessment'));
      // Both forms have to be loaded before the first save, or the second would already know the
      // new version.
      await Promise.all(forms.map((form) => form.load(workshop, assessment.id)));
      forms[0].group.patchValue({ weight: 3, grade: 12 });
      expect(await forms[0].save(workshop, assessment.id, undefined)).toBe(true);
      forms[1].group.patchValue({ text: 'Well judged.' });
      await expect(forms[1].save(workshop, assessment.id, undefined)).rejects.toThrow('changed on the site');
      // The refused form now holds the other version, in which the grade 12 reads "12.0".
      expect(forms[1].version().other().join('')).toContain('<p>12.0</p>');
      const view = await readAssessmentView(COURSE, WAVE, assessment.id, onSite);
      expect(view.assessment).toMatchObject({ weight: 3, gradinggradeover: '12.0' });
    });
  });

  it.each([
    { username: 'student', page: 'AddonModWorkshopSubmissionPage' },
    { username: 'teacher', page: 'AddonModWorkshopAssessmentPage' },
  ])('is opened by links to what was handed in and found, for the $username', async ({ username, page }) => {
    await open(LETTERS, username);
    const submissions = await AddonModWorkshop.instance.getSubmissions(workshop);
    const { id: submissionId } = submissions.find(({ title }) => title === 'お母さんへ')!;
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork };
    // Asks for the assessments of a named user, as the signed-in teacher is not the reviewer.
    const given = await AddonModWorkshop.instance.getReviewerAssessments(workshop, MAYA, options);
    const { id: assessmentId } = given.find(({ submissionid }) => submissionid === submissionId)!;
    const opened: unknown[] = [];
    // Collects what the links would open, so no page has to be shown.
    const push = async (name: string, params?: object): Promise<void> => void opened.push({ name, ...params });
    // The second link carries just the id of the assessment. The course module, the course and the
    // submission expected below have to be found out by the handler.
    for (const path of [`submission.php?cmid=${LETTERS}&id=${submissionId}`, `assessment.php?asid=${assessmentId}`]) {
      const [{ action }] = await CoreContentLinks.instance.getActionsFor(`${demo.url}/mod/workshop/${path}`);
      await action(undefined, { push });
    }
    const place = { cmId: LETTERS, courseId: COURSE, submissionId };
    // The link to the submission opens the same page for both. The one to the assessment leads the
    // student to the submission page with the assessment in it, and the teacher to a page of its
    // own.
    expect(opened).toEqual([
      { name: 'AddonModWorkshopSubmissionPage', ...place },
      { name: page, ...place, assessmentId },
    ]);
  });

  it('tells its author at the end what the work is worth, and why', async () => {
    await open(LETTERS);
    const { submission, userGrades, publishedSubmissions } = await index();
    expect(userGrades).toMatchObject({ submissionlongstrgrade: '76.0 / 80.0' });
    expect(publishedSubmissions.map(({ title }) => title)).toEqual(['お母さんへ']);
    const view = await readSubmissionView({ courseId: COURSE, cmId: LETTERS, submissionId: submission!.id }, {});
    expect(view.reviewedby).toHaveLength(2);
    // The work is closed by now, so even its author may neither change nor delete it.
    expect([view.canEdit, view.canDelete]).toEqual([false, false]);
  });

  it('brings the pictures in its questions along', async () => {
    await open(REPORTS);
    const picture = `${demo.url}/webservice/pluginfile.php/1/mod_workshop/crab.png`;
    // The picture is just mentioned in the HTML of a question and not listed as a file, so the
    // download has to look into the text to find it.
    const dimensions = [{ description: `<p>Like this? <img src="${picture}" alt="A crab"></p>`, grade: 10 }];
    await demo.control({ activity: { id: REPORTS, settings: { dimensions } } });
    const module = await CoreCourse.instance.getModule(REPORTS, COURSE);
    const files = await downloadWorkshop(module, COURSE, { ...onSite, siteId: CoreSites.instance.getCurrentSiteId() });
    expect(files.map(({ fileurl }) => fileurl)).toContain(picture);
  });

  it.each(['student', 'teacher'])('is there without a network once it was downloaded, for the %s', async (username) => {
    await open(username === 'student' ? REPORTS : WAVE, username);
    const module = await CoreCourse.instance.getModule(workshop.coursemodule, COURSE);
    await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
    // Names no function, so the fault is not limited to one call. With the app offline as well,
    // whatever is read below has to come from the download.
    await demo.control({ faults: [{ kind: 'refuse', times: 0 }] });
    CoreApp.instance.setForceOffline(true);

    const { assessments, report } = await index();
    // The student has an assessment to start from. The teacher has none and takes the first row of
    // the report that has an id, skipping people without a submission.
    const submissionId = assessments[0]?.submissionid ?? report!.grades.find(({ id }) => id)!.id;
    const ids = { courseId: COURSE, cmId: workshop.coursemodule, submissionId, assessmentId: assessments[0]?.id };
    const view = await readSubmissionView(ids, {});
    expect(view.submission.author?.fullname).toBeTruthy();
    // The two users need different forms: the student must be able to open the assessment, the
    // teacher the evaluation of the submission.
    if (view.assessment) {
      const editor = await AddonModWorkshopAssessmentEditor.open(
        workshop,
        view.assessment.id,
        strategyHandlers[0],
        true,
      );
      expect(editor.assessment.form.fields).toHaveLength(2);
    } else {
      const form = evaluationForm('submission');
      await form.load(workshop, submissionId);
      expect(form.evaluationGrades()).toHaveLength(82);
    }
  });
});
