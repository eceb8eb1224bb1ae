/*
 * Tests the life of a module's copy through the public delegate, against a demo site whose clock,
 * files and failures the tests control. Each test calls `open`, which signs in, registers handlers
 * and returns the modules of one course with a shortcut for reading their state. The tests then
 * download, change something on the site and compare the state, the stored files or the requests
 * made.
 */
import { CoreFilepool } from '@/services/filepool';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreCourse } from './course';
import { initCoreCourseDB } from './course-status';
import { CoreCourseModulePrefetch } from './module-prefetch-delegate';
import type { CoreCourseModuleRecord } from './records';

const COURSE = 2;

describe('modules on the device', () => {
  setUpClient();

  // Registers handlers for pages and folders only, which is why a forum serves below as a module
  // that can't be downloaded. `updateHandlers` has to follow the registration and come before the
  // first state is read.
  async function open() {
    initCoreCourseDB();
    const demo = demoSite();
    const site = await signIn(demo);
    const downloads = CoreCourseModulePrefetch.instance;
    for (const modName of ['page', 'folder']) {
      const component = `mod_${modName}`;
      downloads.registerHandler({ name: modName, modName, component, hasContents: true, isEnabled: () => true });
    }
    await downloads.updateHandlers();
    const modules = (await CoreCourse.instance.getSections(COURSE)).flatMap((section) => section.modules);
    const ofType = (type: string): CoreCourseModuleRecord => modules.find(({ modname }) => modname === type)!;
    const state = (module: CoreCourseModuleRecord) => downloads.getModuleDownloadState(module, COURSE);
    return { demo, site, downloads, modules, page: ofType('page'), folder: ofType('folder'), ofType, state };
  }

  it('a module is there with its files, says when the site has changed it, and goes away again', async () => {
    const { demo, site, downloads, page, ofType, state } = await open();
    const stored = () => CoreFilepool.instance.getFilesByComponent(site.getId(), 'mod_page', page.id);
    expect(await state(page)).toEqual({ status: 'notdownloaded', canCheckUpdates: true });
    expect((await state(ofType('forum'))).status).toBe('notdownloadable');

    await downloads.downloadModule(page, COURSE);
    expect(await state(page)).toEqual({ status: 'downloaded', canCheckUpdates: true });
    expect(await stored()).toHaveLength(2);
    expect(await downloads.getModuleStoredSize(page, COURSE)).toBeGreaterThan(1000);

    const picture = page.contents!.find(({ filename }) => filename === 'notebook.png')!;
    // Moves the time on, so that the change falls after the download time that is sent as `since`.
    await demo.control({ advance: 60 });
    // The control takes the decoded path that follows `pluginfile.php` in the file's URL.
    await demo.control({ changeFile: decodeURIComponent(picture.fileurl!.split('pluginfile.php')[1]) });
    // The state read after the download has stored an answer without changes; it must be
    // invalidated for the new change to show.
    await downloads.invalidateCourseUpdates(COURSE);
    expect((await state(page)).status).toBe('outdated');

    // What the teacher has taken out meanwhile goes with the next download.
    const former = { url: picture.fileurl!.replace('notebook', 'old-notebook') };
    // Links an extra file to the page that its contents don't list, so that `removeFormerFiles`
    // has something to remove.
    await CoreFilepool.instance.addFileToPool(site.getId(), 'former', former);
    await CoreFilepool.instance.addFileLink(site.getId(), 'former', 'mod_page', page.id);
    // Needs no `refresh`: the outdated status stored by the last state check is enough to start
    // it.
    await downloads.downloadModule(page, COURSE);
    expect(await stored()).toHaveLength(2);

    await downloads.deleteModuleData(page, COURSE);
    expect((await state(page)).status).toBe('notdownloaded');
    expect(await stored()).toHaveLength(0);
  });

  // The handlers here have no `updates`, so the list of harmless names alone decides: `tracks` is
  // in it and `scenes` isn't.
  it.each([
    ['the user did there', 'tracks', 'downloaded'],
    ['only later versions of the site know', 'scenes', 'outdated'],
  ])('a change that %s leaves the copy as it is or makes it old', async (_, name, expected) => {
    const { demo, downloads, page, state } = await open();
    await downloads.downloadModule(page, COURSE);
    await demo.control({ advance: 60 });
    await demo.control({ changed: { activity: page.id, name } });
    await downloads.invalidateCourseUpdates(COURSE);
    expect((await state(page)).status).toBe(expected);
  });

  it('the rows of a whole course ask the site once', async () => {
    const { demo, downloads, modules, page, folder, state } = await open();
    // Only downloaded modules are asked about, so two are needed to show that they share a
    // request.
    await Promise.all([downloads.downloadModule(page, COURSE), downloads.downloadModule(folder, COURSE)]);
    await demo.control({ clearRequests: true });

    await Promise.all(modules.map(state));
    const functions = (await demo.requests()).flatMap((request) => request.functions.map(({ name }) => name));
    // An exact match: a second check, or any other function called for the states, would fail it.
    expect(functions).toEqual(['core_course_check_updates']);
  });

  it('a download that fails leaves the module as it was, and says so', async () => {
    const { demo, downloads, page, state } = await open();
    await demo.control({ faults: [{ kind: 'status', path: 'notebook.png', times: 9 }] });
    await expect(downloads.downloadModule(page, COURSE)).rejects.toThrow();
    // The failed file rejects the whole download, and the module isn't left marked as downloaded.
    expect((await state(page)).status).toBe('notdownloaded');
  });
});
