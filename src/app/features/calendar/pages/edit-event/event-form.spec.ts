/*
 * Checks that a stored event survives the way back into the form: showForm() makes an event of it,
 * EventForm takes that, and read() must give the stored values again, for each of the cases
 * listed.
 */
import { setUpClient } from '@testing/client';
import { showForm } from '../../services/calendar-offline';
import type { AddonCalendarForm } from '../../services/calendar-ws';
import { EventForm } from './event-form';

describe('the form of an event that waits on the device', () => {
  setUpClient();

  // The signs in the name and the location are special in HTML, so a missing or doubled conversion
  // would show.
  const form: AddonCalendarForm = {
    name: 'Sea & <land>',
    description: '<p>Bring boots.</p>',
    location: 'Pier "4"',
    timestart: 1_800_000_060,
    eventtype: 'user',
    duration: 0,
  };

  it.each<[string, Partial<AddonCalendarForm>]>([
    ['without an end', {}],
    ['until a moment', { duration: 1, timedurationuntil: form.timestart + 5400 }],
    ['week by week', { repeats: 12 }],
    ['for all of a series', { repeatid: 104, repeateditall: 1 }],
    ['for a group', { eventtype: 'group', groupcourseid: 2, groupid: 21 }],
    ['for a category', { eventtype: 'category', categoryid: 4 }],
  ])('has all that was entered: %s', (_kind, more) => {
    const entered = { ...form, ...more };
    const again = new EventForm(
      showForm({ eventId: -5, form: entered }),
      entered.timestart,
      ['user'],
      entered.repeateditall,
    );
    expect(again.read(entered.description, entered.repeatid)).toEqual(entered);
  });
});
