/*
 * Tests the row with files that are really written through `CoreFile`: what a tap does in each
 * mode, and which name a file ends up with after renaming.
 */
import { TestBed } from '@angular/core/testing';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { CoreFile } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { CoreLocalFileComponent } from './local-file';

describe('The row of a file on the device', () => {
  setUpClient();

  beforeEach(() => TestBed.inject(CoreEmulatorHelperProvider).load());

  it.each([
    [true, 1, 0],
    [false, 0, 1],
  ])('is picked or opened by a tap (pick mode: %s)', async (pick, picked, opened) => {
    // Stands in for the new window, and its calls are the sign that the file was opened.
    const open = vi.spyOn(window, 'open').mockReturnValue({ location: {} } as Window);
    const file = await CoreFile.instance.writeFile('tmp/notes.txt', 'x');
    const fixture = TestBed.createComponent(CoreLocalFileComponent);
    fixture.componentRef.setInput('file', file);
    fixture.componentRef.setInput('pick', pick);
    const onPick = vi.fn();
    fixture.componentInstance.onPick.subscribe(onPick);
    await fixture.whenStable();

    fixture.nativeElement.querySelector('ion-item').click();
    // Waits for either outcome, so that the wrong one fails the comparison below instead of
    // running into the timeout.
    await vi.waitUntil(() => onPick.mock.calls.length + open.mock.calls.length, { timeout: 10_000 });
    expect([onPick.mock.calls.length, open.mock.calls.length]).toEqual([picked, opened]);
    open.mockRestore();
  });

  // The dot in "Whale no. 2" starts no known ending, so `.png` is added; `.jpg` is one and stays
  // as typed.
  it.each([
    ['Whale no. 2', 'Whale no. 2.png'],
    ['whale.jpg', 'whale.jpg'],
    ['picture', 'picture.png'],
  ])('stays a file of its kind when it is called "%s"', async (typed, name) => {
    const file = await CoreFile.instance.writeFile('tmp/picture.png', 'x');
    const fixture = TestBed.createComponent(CoreLocalFileComponent);
    fixture.componentRef.setInput('file', file);
    await fixture.whenStable();
    await fixture.componentInstance['changeName'](typed, new Event('submit'));
    await fixture.whenStable();
    // The `file` input still holds the entry from before, so the new name comes from the row's own
    // refresh.
    expect(fixture.nativeElement.querySelector('h2').textContent.trim()).toBe(name);
  });
});
