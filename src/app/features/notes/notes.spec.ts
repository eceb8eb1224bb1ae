/*
 * Tries the notes against a demo site, signed in as a teacher, partly through the services and
 * partly through the pages. The tests switch the network off and on or slow down one function of
 * the site, and then check the outbox, the site's notes or the screen. Together they follow a note
 * from writing through waiting to sending, and a deletion until it is sent or taken back.
 */
import { page } from 'vitest/browser';
import { CoreApp } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonNotesModule } from './notes.module';
import { AddonNotesListPage } from './pages/list/list';
import { AddonNotes } from './services/notes';
import { AddonNotesOffline } from './services/notes-offline';
import { AddonNotesSync } from './services/notes-sync';

/**
 * Numbers of the course, the person and one of her notes on the demo site. The tests rely on her
 * having two notes there at the start.
 */
const COURSE = 2;
const MAYA = 3;
const DRAWS_WELL = 1;

describe('notes', () => {
  setUpClient(
    withFeatures(AddonNotesModule),
    ...providePages([{ path: 'home', children: [{ path: 'notes/:courseId', component: AddonNotesListPage }] }]),
  );

  // Gives the texts that are personal or for the course; notes for the whole site are left out.
  const texts = async (): Promise<string[]> => {
    const { personal, course } = await AddonNotes.instance.getNotes(COURSE, MAYA);
    return [...personal, ...course].map(({ content }) => content);
  };

  async function start(): Promise<DemoSite> {
    const demo = demoSite();
    await signIn(demo, 'teacher');
    return demo;
  }

  // Two notes at the start, less the deleted one, plus two of the three written, make the three
  // expected at the end.
  it('written and deleted without a network reach the site once, and one given up never does', async () => {
    await start();
    expect(await texts()).toHaveLength(2);
    CoreApp.instance.setForceOffline(true);
    for (const text of ['Sea legs', 'Ask < 5 questions', 'Never mind']) {
      // False means that the note was stored on the device and not sent.
      expect(await AddonNotes.instance.addNote(MAYA, COURSE, 'course', text)).toBe(false);
    }
    expect(await AddonNotes.instance.deleteNote({ id: DRAWS_WELL, userid: MAYA }, COURSE)).toBe(false);
    const unsent = await AddonNotesOffline.instance.getNotes(COURSE, MAYA);
    expect(unsent.map(({ text }) => text)).toEqual(['Sea legs', 'Ask < 5 questions', 'Never mind']);
    // The third one, Never mind, leaves the outbox before there is a network again.
    await AddonNotesSync.instance.discardNote(unsent[2].id, COURSE);

    CoreApp.instance.setForceOffline(false);
    // Two syncs at the same time: if both sent the outbox, the new texts would be there twice.
    const [first] = await Promise.all([
      AddonNotesSync.instance.syncNotes(COURSE),
      AddonNotesSync.instance.syncNotes(COURSE),
    ]);
    expect(first.warnings).toEqual([]);
    // Sorted, as the order isn't what counts here. The < that was typed as plain text has to come
    // back escaped, not as markup.
    expect((await texts()).sort()).toEqual([
      '<p>Ask &lt; 5 questions</p>',
      '<p>Call about the camera.</p>',
      '<p>Sea legs</p>',
    ]);
    expect(await AddonNotesOffline.instance.hasOfflineData(COURSE)).toBe(false);
  });

  it('of a person are listed by kind, and a deletion can be taken back', async () => {
    await start();
    // Without a network those about everybody have to do.
    await AddonNotes.instance.getNotes(COURSE);
    CoreApp.instance.setForceOffline(true);
    await openPages(`/home/notes/${COURSE};userId=${MAYA}`);
    await expect.element(page.getByText(/Draws very well/)).toBeVisible();
    // The first press brings up the buttons on the notes, the last button of that name then
    // belongs to a note, and the third press confirms.
    await page.getByRole('button', { name: 'Delete' }).click();
    await page.getByRole('button', { name: 'Delete' }).last().click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect.element(page.getByText('Deleted offline')).toBeVisible();
    const waits = (userId?: number) => AddonNotesOffline.instance.hasOfflineData(COURSE, userId);
    // A deletion stored without its person would count for everybody, so the false for another id
    // shows that the person was stored with it.
    expect([await waits(), await waits(MAYA), await waits(MAYA + 1)]).toEqual([true, true, false]);
    await page.getByRole('button', { name: 'Restore' }).click();
    await eventually(async () => expect(await AddonNotesOffline.instance.hasOfflineData(COURSE)).toBe(false));
    await expect.element(page.getByText('Deleted offline')).not.toBeInTheDocument();
  });

  it('leave the next one open that was begun while the site took its time', async () => {
    const demo = await start();
    await openPages(`/home/notes/${COURSE};userId=${MAYA}`);
    const field = page.getByRole('textbox', { name: 'Note' });
    await page.getByRole('button', { name: 'Add a note' }).click();
    await field.fill('Sea legs');
    // Two seconds leave time to close the page and open the next one while the first note is still
    // being sent.
    await demo.control({ faults: [{ kind: 'slow', function: 'core_notes_create_notes', delay: 2000 }] });
    await page.getByRole('button', { name: 'Add a note' }).last().click();
    await page.getByRole('button', { name: 'Close' }).click();
    await expect.element(field).not.toBeInTheDocument();
    await page.getByRole('button', { name: 'Add a note' }).click();
    await field.fill('Reads charts');
    // The outbox is empty once the first note has arrived, which is when its page tries to close
    // itself.
    await eventually(async () => expect(await AddonNotesOffline.instance.hasOfflineData(COURSE)).toBe(false));
    // Long enough for a question whether to give it up.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(page.getByRole('alertdialog').query()).toBe(null);
    await expect.element(field).toHaveValue('Reads charts');
  });

  it('are there as soon as they are written, also where the site could never be asked', async () => {
    await start();
    // Switched off before anything was read, so there are no earlier notes to fall back on.
    CoreApp.instance.setForceOffline(true);
    await openPages(`/home/notes/${COURSE};userId=${MAYA}`);
    await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
    await page.getByRole('button', { name: 'Add a note' }).click();
    await page.getByRole('textbox', { name: 'Note' }).fill('Sea legs');
    await page.getByRole('button', { name: 'Add a note' }).last().click();
    await expect.element(page.getByText('Sea legs')).toBeVisible();
    // The unsent note must not hide that the site's notes couldn't be read.
    await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
  });
});
