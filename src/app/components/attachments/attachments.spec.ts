/*
 * Runs the attachments component inside a small form and works it as a user would, by its buttons,
 * reading the file names from the `h2` headings. Each test starts signed in, with `Notes.txt`
 * listed and room for one more file. `files` is the very array that the form hands to the
 * component, so a change made in place by either side is seen by the other. Reopening the screen
 * makes a new form with its own array, while `files` still means the old one.
 */
import { Component, ElementRef, signal, viewChild } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import type { DeviceFileEntry } from '@/device/file';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { CoreOutbox } from '@/services/sync/outbox';
import { CoreApp, CoreDomUtils, CoreFile, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { answerAlert, chooseFile } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreAttachmentsComponent } from './attachments';

@Component({
  imports: [CoreAttachmentsComponent],
  template: `
    <form #form>
      {{ subject() }}
      <core-attachments
        acceptedTypes=".txt .pdf"
        maxSize="20"
        [files]="list()"
        [maxSubmissions]="2"
        [allowOffline]="allowOffline()"
        [draftExtraParams]="{ id: 5 }"
      />
    </form>
  `,
})
class Form {
  /**
   * Shown in the form only so that setting it makes Angular check the page. The component's
   * `ngDoCheck` then compares the array with its copy, since a change in place notifies no signal.
   */
  readonly subject = signal('');
  readonly allowOffline = signal(true);
  readonly list = signal<CoreFileUploaderFile[]>([{ filename: 'Notes.txt' }]);
  readonly form = viewChild.required<ElementRef<HTMLElement>>('form');
}

describe('The attachments of a form', () => {
  setUpClient();

  let screen: ComponentFixture<Form>;
  let files: CoreFileUploaderFile[];

  // Signing in comes first: the component asks the current site only once, when it is created,
  // whether files can be uploaded.
  beforeEach(async () => {
    await signIn(demoSite());
    screen = TestBed.createComponent(Form);
    document.body.append(screen.nativeElement);
    files = screen.componentInstance.list();
    await screen.whenStable();
  });

  // A file left behind could turn up in the next test, so both folders are emptied. A failure to
  // remove the folder of unsent files is ignored.
  afterEach(async () => {
    screen.nativeElement.remove();
    vi.restoreAllMocks();
    await CoreFile.instance.clearTmpFolder();
    const unsent = CoreFile.instance.getUnsentFolder(CoreSites.instance.getCurrentSiteId());
    await CoreFile.instance.removeDir(unsent).catch(() => undefined);
  });

  const names = () =>
    [...screen.nativeElement.querySelectorAll('h2')].map((name: HTMLElement) => name.textContent.trim());
  // The first match in the page, so with several rows "Delete" and "Edit" mean the topmost that
  // has such a button; undefined when there is none.
  const button = (name: string) =>
    page.getByRole('button', { name, exact: true }).elements()[0] as HTMLElement | undefined;
  const alert = () => document.querySelector('ion-alert:not(.overlay-hidden)')?.textContent;

  function add(name: string, content?: string): void {
    chooseFile(name, content);
    button('Add a file')!.click();
  }

  it('are added up to the limit, never two of one name, and taken away again', async () => {
    // The names differ only in case and still count as the same, hence `notes(1).txt`. With it the
    // list holds two of two files, and the button for adding goes away.
    add('notes.txt', 'mine');
    await eventually(() => expect(names()).toEqual(['Notes.txt', 'notes(1).txt']));
    expect(await (await (files[1] as DeviceFileEntry).file()).text()).toBe('mine');
    expect(button('Add a file')).toBeUndefined();

    button('Delete')!.click();
    await answerAlert('Delete');
    await eventually(() => expect(names()).toEqual(['notes(1).txt']));
    expect(files).toHaveLength(1);
    expect(button('Add a file')).toBeDefined();
  });

  // The first text has 24 bytes where 20 are allowed; the second is small enough, but `.mp4` is
  // not among the accepted types.
  it.each([
    ['essay.txt', 'more than twenty letters', 'too large'],
    ['film.mp4', 'x', 'type'],
  ])('refuse %s with %j, and say why', async (name, content, reason) => {
    add(name, content);
    await eventually(() => expect(alert()).toContain(reason));
    expect(names()).toEqual(['Notes.txt']);
  });

  it('need the network where they can’t wait for it', async () => {
    CoreApp.instance.setForceOffline(true);
    add('a.txt');
    await eventually(() => expect(names()).toEqual(['Notes.txt', 'a.txt']));
    // Emptied in place, because with two files attached there would be no button to click. Setting
    // `allowOffline` then brings the check that notices it.
    files.length = 0;
    screen.componentInstance.allowOffline.set(false);
    await screen.whenStable();
    button('Add a file')!.click();
    await eventually(() => expect(alert()).toContain('online'));
  });

  it('show what the screen itself does with its list', async () => {
    files.splice(0, 1, { filename: 'Other.txt' }, { filename: 'More.txt' });
    screen.componentInstance.subject.set('Tides');
    await eventually(() => expect(names()).toEqual(['Other.txt', 'More.txt']));
  });

  it('come into the list that the screen has by then', async () => {
    // Bound before the spy is set, or the mock would call itself.
    const move = CoreFile.instance.moveFile.bind(CoreFile.instance);
    // Swaps the screen's list while the picked file is still being moved. The component has to
    // read its input again after waiting; an array remembered from the start would take the file
    // out of sight.
    vi.spyOn(CoreFile.instance, 'moveFile').mockImplementation(async (...paths) => {
      // The site has told what else is attached.
      screen.componentInstance.list.set([{ filename: 'Other.txt' }]);
      await screen.whenStable();
      return move(...paths);
    });
    add('mine.txt');
    await eventually(() => expect(names()).toEqual(['Other.txt', 'mine.txt']));
  });

  it('keep the screen’s list true when one gets a new name', async () => {
    add('a.txt');
    await eventually(() => expect(names()).toContain('a.txt'));
    button('Edit')!.click();
    const field = await eventually(() => {
      const input = screen.nativeElement.querySelector('ion-input input');
      expect(input).toBeTruthy();
      return input as HTMLInputElement;
    });
    field.value = 'b.txt';
    // Setting `value` from code fires no event, so the field has to be told.
    field.dispatchEvent(new Event('input', { bubbles: true }));
    button('Save')!.click();
    await eventually(() => expect(names()).toEqual(['Notes.txt', 'b.txt']));
    // Waited for separately: the row is shown anew before the search for a free name has ended,
    // and the entry may be replaced once more after that.
    await eventually(() => expect((files[1] as DeviceFileEntry).name).toBe('b.txt'));
  });

  // Stands for closing and starting the app. With the temporary folder emptied, only what was kept
  // elsewhere can come back.
  async function openAgain(): Promise<void> {
    screen.destroy();
    // Each start of the app does so.
    await CoreFile.instance.clearTmpFolder();
    screen = TestBed.createComponent(Form);
    document.body.append(screen.nativeElement);
    await screen.whenStable();
  }

  it('are there again when the app was closed after the site had refused the form', async () => {
    add('mine.txt');
    await eventually(() => expect(names()).toContain('mine.txt'));
    const outbox = new CoreOutbox<object>('Essays');
    await outbox.put({ item: 1, key: 1, data: {}, about: { written: [] }, files });
    await outbox.giveBack((await outbox.get(1, 1))!, files);
    // Taken after the files were given back, so that the next wait proves that the component has
    // put a kept entry in its place.
    const [, inTmp] = files;
    screen.componentInstance.subject.set('Too late');
    await eventually(() => expect(files[1]).not.toBe(inTmp));
    await openAgain();
    await eventually(() => expect(names()).toEqual(['Notes.txt', 'mine.txt']));
  });

  it('are there again when the app was closed before the form was saved, and only then', async () => {
    add('mine.txt', 'all of it');
    await eventually(() => expect(names()).toContain('mine.txt'));
    await openAgain();
    await eventually(() => expect(names()).toEqual(['Notes.txt', 'mine.txt']));
    const [, mine] = screen.componentInstance.list();
    expect(await (await (mine as DeviceFileEntry).file()).text()).toBe('all of it');

    // Tells that the form was submitted, upon which the component drops what it had kept for it.
    CoreDomUtils.instance.triggerFormSubmittedEvent(screen.componentInstance.form(), true);
    await openAgain();
    // The expected names are there from the start, so polling would succeed at once. Waiting for a
    // frame gives a file wrongly restored the time to appear.
    await new Promise((resolve) => requestAnimationFrame(resolve));
    expect(names()).toEqual(['Notes.txt']);
  });
});
