/*
 * Plays through what becomes of files that other apps hand over, with a fake phone in place of the
 * device's own service. The phone's list holds what is still waiting, and forgetting a file takes
 * it off. The first test stores files one by one through the helper and answers its questions; the
 * second lets the helper fetch the waiting files itself while no account exists.
 */
import { TestBed } from '@angular/core/testing';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { DeviceSharedFile, DeviceSharedFiles } from '@/device/shared-files';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreSharedFiles, CoreSharedFilesHelper } from './index';

/** A phone on which other apps share files. */
class Phone extends DeviceSharedFiles {
  files: DeviceSharedFile[] = [];

  getFiles = async () => this.files;
  share(name: string, text: string): DeviceSharedFile {
    const file: DeviceSharedFile = {
      name,
      getContent: async () => new Blob([text]),
      // Compares objects, not names, so two shares called "Notes: one.txt" can be forgotten
      // separately.
      forget: async () => void (this.files = this.files.filter((other) => other !== file)),
    };
    this.files.push(file);
    return file;
  }
}

describe('files that other apps share', () => {
  let phone = new Phone();
  // A factory reads the variable when the service is made. A plain value would tie every test to
  // the first phone.
  setUpClient({ provide: DeviceSharedFiles, useFactory: () => phone });
  beforeEach(() => void (phone = new Phone()));

  const names = async (path?: string, mimetypes?: string[]) => {
    const files = await CoreSharedFiles.instance.getSiteSharedFiles(undefined, path, mimetypes);
    return files.map(({ name }) => name);
  };

  it('are stored for the account that the user chooses, beside others of that name or in their place', async () => {
    const siteId = (await signIn(demoSite())).getId();
    expect(await names()).toEqual([]);
    const stored: unknown[] = [];
    CoreEvents.on(CoreEvents.FILE_SHARED, (data) => stored.push(data), siteId);

    const store = (text: string) =>
      CoreSharedFilesHelper.instance.storeFile(phone.share('Notes: one.txt', text), siteId);
    await store('first');
    // The answer runs beside the store: awaiting the store first could wait on a question that
    // nobody answers.
    const [second] = await Promise.all([store('second'), answerAlert('Keep both')]);
    expect(second).toBe(undefined);
    await Promise.all([store('third'), answerAlert('Replace')]);
    // Three stores leave two files: "second" gets a number, "third" takes an existing place, and
    // the colon becomes an underscore.
    expect(await names()).toEqual(['Notes_ one.txt', 'Notes_ one(1).txt'].sort((a, b) => a.localeCompare(b)));
    // Replacing a file announces it too.
    expect(stored).toHaveLength(3);
    expect([await names('', ['text/plain']), await names('', ['image/png'])]).toEqual([await names(), []]);
    // Nothing above the folder can be listed.
    expect(await names('../..')).toEqual(await names());
  });

  it('are not kept when nobody is signed in, which the user is told', async () => {
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    expect(await CoreSites.instance.getSitesIds()).toEqual([]);
    phone.share('a.txt', 'a');
    await CoreSharedFilesHelper.instance.receiveFiles();
    await answerAlert('OK');
    await eventually(() => expect(phone.files).toEqual([]));
  });
});
