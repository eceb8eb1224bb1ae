/*
 * Tests the calendar in the browser: finding events, changing them with and without a network,
 * settling conflicts and tapping reminders. The helpers work on the page in front, since the app
 * keeps pages behind it in the document. Dates are counted from today, as the events of the demo
 * site are, so month ends need care. What the site received is read back through `control`, and
 * changes from another place are made through it too.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, elsewhere, signInAt, startSignedIn } from './steps.ts';

// Granted beforehand, because `tapReminder` shows a real notification and the browser would refuse
// it otherwise.
test.use({ permissions: ['notifications'] });

/** Events of the demo site, and the day after today on which the first one is. */
const DENTIST = 101;
const NIGHT_WALK = 103;
const ROWING = 104;

/**
 * With tabs and stacked pages several can be in the document at once; the last visible one is the
 * one in front. It is looked up anew at each use, so it follows the navigation.
 */
const shown = (page: Page) => page.locator('.ion-page:not(.ion-page-hidden):visible').last();
const row = (page: Page, name: string) => shown(page).locator('.addon-calendar-event', { hasText: name }).last();
/**
 * Finds a day by its spoken date, such as "Monday, 5 May 2025". Browsers and Node differ on the
 * comma after the weekday; the replacement turns the first space, with or without a comma, into
 * one form.
 */
const day = (page: Page, date: Date) =>
  shown(page)
    .getByRole('gridcell')
    .getByRole('button', {
      name: date
        .toLocaleDateString('en-GB', { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' })
        .replace(/,? /, ', '),
    });

function inDays(count: number): Date {
  const date = new Date();
  // `setDate` carries over: one day after 31 January is 1 February.
  date.setDate(date.getDate() + count);
  return date;
}

async function choose(page: Page, entry: string): Promise<void> {
  await page.locator('ion-header:visible').last().getByRole('button', { name: 'More options' }).click();
  await page.locator('ion-popover').getByText(entry, { exact: true }).click();
  // The menu has to be gone before the next step, or it would cover the page.
  await expect(page.locator('ion-popover')).toHaveCount(0);
}

async function openCalendar(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Calendar' }).click();
  await expect(shown(page).getByRole('grid')).toBeVisible();
}

/** In the month the day is, also when that is the next one. */
async function openDay(page: Page, date: Date): Promise<void> {
  // Presses "Next" at most once, so the date may lie no further than the following month. On 30
  // April, tomorrow needs one press; on 29 April, none.
  if (date.getMonth() !== new Date().getMonth()) {
    await shown(page).getByRole('button', { name: 'Next' }).click();
  }
  await day(page, date).click();
  await expect(shown(page).getByRole('button', { name: 'Next day' })).toBeVisible();
}

test('a learner finds what is due in the month, on a day and in the list of what comes next', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openCalendar(page);
  const grid = shown(page).getByRole('grid');
  await expect(grid.getByRole('columnheader')).toHaveCount(7);
  // Each day says its date and its events.
  const today = day(page, new Date());
  await expect(today).toHaveAccessibleName(/Today;.*Call Lena/);

  // The keys move by days and weeks, also into other months and back.
  await today.focus();
  // The numbers are days from today and add up: right gives 1, down a week more makes 8, left 7,
  // and up leads back to 0.
  for (const [key, days] of [
    ['ArrowRight', 1],
    ['ArrowDown', 8],
    ['ArrowLeft', 7],
    ['ArrowUp', 0],
  ] as const) {
    await page.keyboard.press(key);
    await expect(day(page, inDays(days))).toBeFocused();
  }
  // Twelve months on is the same month of the next year, which the title below expects.
  for (let month = 0; month < 12; month++) {
    await page.keyboard.press('PageDown');
  }
  // Built from the first of the month, because 29 February doesn't exist a year later and would
  // carry over into March.
  const next = new Date(new Date().getFullYear() + 1, new Date().getMonth(), 1);
  const title = next.toLocaleDateString('en-GB', { month: 'long', year: 'numeric' });
  await expect(shown(page).getByRole('heading', { name: title })).toBeVisible();
  await choose(page, 'Current month');
  await expect(today).toBeVisible();

  await openDay(page, inDays(1));
  // Tomorrow has the dentist, the day after it the night walk, and the third day the rest of that
  // walk. The test steps through them with "Next day" instead of opening each from the month.
  await expect(row(page, 'Dentist')).toContainText('15:30 – 16:15');
  await shown(page).getByRole('button', { name: 'Next day' }).click();
  await expect(row(page, 'Night walk')).toContainText('22:00');
  // It goes on after midnight.
  await shown(page).getByRole('button', { name: 'Next day' }).click();
  await expect(row(page, 'Night walk')).toContainText('03:00');
  await expect(row(page, 'Rowing practice')).toBeVisible();

  // The filter holds everywhere.
  await shown(page).getByRole('button', { name: 'Filter' }).click();
  // Choosing the course hides the events of others, while the night walk belongs to it and stays.
  await page.locator('ion-popover').getByText('Life between the tides').click();
  await expect(row(page, 'Rowing practice')).toBeHidden();
  await expect(row(page, 'Night walk')).toBeVisible();
  // Closes the filter's popover, which would otherwise lie over the menu button.
  await page.keyboard.press('Escape');
  await choose(page, 'Today');
  await expect(row(page, 'Call Lena')).toBeVisible();
  await back(page);
  await choose(page, 'Upcoming events');
  await expect(row(page, 'Night walk')).toBeVisible();
  // The filter was set in the view of a day; here it must still hold in the list of upcoming
  // events.
  await expect(row(page, 'Rowing practice')).toBeHidden();
  await shown(page).getByRole('button', { name: 'Filter' }).click();
  await page.locator('ion-popover').getByText('Personal events').click();
  await expect(row(page, 'Dentist')).toBeHidden();
});

test('an event tells all about itself, and leads to its course and its activity', async ({ page, client, site }) => {
  await signInAt(page, client, site);
  await page.goto(`${client}/home/calendar-event/${NIGHT_WALK}`);
  await expect(shown(page)).toContainText('Low tide is at half past midnight');
  await expect(shown(page).getByRole('link', { name: 'The Long Pier' })).toBeVisible();
  await shown(page).getByText('Life between the tides').click();
  await expect(page).toHaveURL(/course\/2/);

  await page.goto(`${client}/home/calendar-event/60206`);
  await expect(shown(page).getByRole('heading', { name: 'Your first transect is due' })).toBeVisible();
  await shown(page).getByText('Go to the activity').click();
  await expect(page).toHaveURL(/assign\/206/);

  // The site without months has a list.
  await control(site, { settings: { withoutFunctions: ['core_calendar_get_calendar_monthly_view'] } });
  await page.goto(`${client}/calendar-list`);
  await expect(row(page, 'Limpets: clean the aquarium')).toContainText('14:00 - 15:00');
  await row(page, 'Dentist').click();
  await expect(shown(page)).toContainText('Quay Street 4');
});

const nameField = (page: Page) => shown(page).getByRole('textbox', { name: 'Event name' });

/** Gives the event of the open form a name, and saves it. */
async function save(page: Page, name: string): Promise<void> {
  await nameField(page).fill(name);
  await shown(page).getByRole('button', { name: 'Save' }).click();
}

/** What the site got for its form, by the names of the events. */
async function sentForms(site: string): Promise<(string | null)[]> {
  const { requests } = await control(site);
  return requests
    .flatMap(({ functions }) => functions)
    .filter(({ name }) => name === 'core_calendar_submit_create_update_form')
    .map(({ args }) => new URLSearchParams((args as { formdata: string }).formdata).get('name'));
}

test('events are made, changed and deleted, also without a network, and each is sent once', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  // A link can open the form with nothing below it.
  await page.goto(`${client}/calendar/calendar-edit`);
  await save(page, 'Pack the tent');
  await expect(shown(page).getByRole('grid')).toBeVisible();
  await openDay(page, inDays(1));
  await shown(page).getByRole('button', { name: 'New event' }).click();
  // The angle brackets and the ampersand must show as text on the page and arrive unchanged at the
  // site.
  await save(page, 'Buy <boots> & socks');
  await expect(row(page, 'Buy <boots> & socks')).toBeVisible();
  await expect(row(page, 'Buy <boots> & socks')).not.toContainText('Not sent');

  await context.setOffline(true);
  await row(page, 'Buy <boots> & socks').click();
  await choose(page, 'Edit');
  // Opened offline, so the form has to be filled from what the device knows.
  await expect(nameField(page)).toHaveValue('Buy <boots> & socks');
  await save(page, 'Buy boots');
  await expect(shown(page)).toContainText('Buy boots');
  await expect(shown(page)).toContainText('has changes that haven');
  await back(page);
  await expect(row(page, 'Buy boots')).toContainText('not sent', { ignoreCase: true });
  await row(page, 'Dentist').click();
  await choose(page, 'Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(shown(page)).toContainText('Deleted offline');
  // A deletion that wasn't sent can be taken back. It is deleted once more afterwards, so that
  // there is something to send later.
  await choose(page, 'Restore');
  await expect(shown(page)).not.toContainText('Deleted offline');
  await choose(page, 'Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await back(page);
  await expect(row(page, 'Dentist')).toContainText('Deleted offline');
  // One that only the device has opens in its form.
  await shown(page).getByRole('button', { name: 'New event' }).click();
  await save(page, 'Ferry');
  await row(page, 'Ferry').click();
  // Changes an event that the site has never seen. The two versions must become one new event, not
  // an event and a change.
  await save(page, 'Last ferry');
  await expect(row(page, 'Last ferry')).toBeVisible();
  // Its reminder leads there too: who gives it up there never sees it again.
  await shown(page).getByRole('button', { name: 'New event' }).click();
  await save(page, 'Picnic');
  await expect(row(page, 'Picnic')).toBeVisible();
  await tapReminder(page, 'Picnic');
  await expect(nameField(page)).toHaveValue('Picnic');
  await shown(page).getByRole('button', { name: 'Discard' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click();
  await expect(row(page, 'Picnic')).toHaveCount(0);

  await context.setOffline(false);
  await expect(row(page, 'Dentist')).toHaveCount(0);
  await expect(row(page, 'Last ferry')).not.toContainText('not sent', { ignoreCase: true });
  await expect(row(page, 'Buy boots')).not.toContainText('not sent', { ignoreCase: true });
  // Four forms in the order of saving. "Ferry" is missing because it was renamed before it was
  // sent, "Picnic" because it was discarded, and the dentist because a deletion sends no form.
  expect(await sentForms(site)).toEqual(['Pack the tent', 'Buy <boots> & socks', 'Buy boots', 'Last ferry']);
});

test('nobody’s words are lost when an event is changed in two places', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  const open = async () => {
    await page.goto(`${client}/home/calendar-event/${DENTIST}`);
    await expect(shown(page)).toContainText('Quay Street 4');
  };
  await open();
  await choose(page, 'Edit');
  await expect(nameField(page)).toHaveValue('Dentist');
  // The site's event changes while the form is open, so the form was filled from a version that is
  // now old.
  await control(site, { calendar: { change: { id: DENTIST, name: 'Dentist at 8' } } });
  await save(page, 'Dentist, with Lena');
  await expect(page.getByRole('alertdialog')).toContainText('This event was changed on the site');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  // The first save was held back and the site's name is shown beside the form. Saving again, now
  // knowingly, lets the user's version win.
  await expect(shown(page)).toContainText('Dentist at 8');
  await shown(page).getByRole('button', { name: 'Save' }).click();
  await expect(shown(page).getByRole('heading', { name: 'Dentist, with Lena' })).toBeVisible();

  // Without a network the user hears of it later.
  await context.setOffline(true);
  await choose(page, 'Edit');
  await save(page, 'Dentist, without Lena');
  await expect(shown(page).getByRole('heading', { name: 'Dentist, without Lena' })).toBeVisible();
  // Removed while the device is offline with an unsent change, so the app learns of it only on
  // reconnecting.
  await control(site, { calendar: { remove: DENTIST } });
  await context.setOffline(false);
  await expect(shown(page)).toContainText('This event was deleted on the site');
  await choose(page, 'Edit');
  await expect(shown(page)).toContainText('your version will become a new event');
  await shown(page).getByRole('button', { name: 'Save' }).click();
  // Polled, because the page says nothing about when the form has reached the site.
  await expect.poll(() => sentForms(site)).toContain('Dentist, without Lena');
  await openCalendar(page);
  await openDay(page, inDays(1));
  // Exactly one: the version of the device and the new event on the site must not both be listed.
  await expect(row(page, 'Dentist, without Lena')).toHaveCount(1);
  await expect(row(page, 'Dentist, without Lena')).not.toContainText('not sent', { ignoreCase: true });
});

test('a teacher changes one event of a series, deletes all of it, and makes events for a group', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site, 'teacher');
  await page.goto(`${client}/home/calendar-event/${ROWING}`);
  await choose(page, 'Edit');
  await expect(shown(page)).toContainText('the other events in the series (5)');
  // Saved for this event alone. The next one in the series, opened right after, must still have
  // the old name.
  await save(page, 'Rowing race');
  await expect(shown(page).getByRole('heading', { name: 'Rowing race' })).toBeVisible();
  await page.goto(`${client}/home/calendar-event/${ROWING + 1}`);
  await expect(shown(page).getByRole('heading', { name: 'Rowing practice' })).toBeVisible();
  await choose(page, 'Delete');
  // Five others and this one make six; the renamed event is still part of the series and goes with
  // it.
  await page.getByRole('alertdialog').getByText('All 6 events').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await openCalendar(page);
  await openDay(page, inDays(3));
  await expect(row(page, 'Night walk')).toBeVisible();
  // "Rowing" matches both the old and the new name, so neither may be left. The night walk above
  // shows that the day itself has loaded.
  await expect(row(page, 'Rowing')).toHaveCount(0);

  await shown(page).getByRole('button', { name: 'New event' }).click();
  const pick = async (field: string, value: string) => {
    await shown(page).locator(`ion-select:has(#addon-calendar-${field}-label)`).click();
    await page.locator('ion-action-sheet').getByText(value).click();
    await expect(page.locator('ion-action-sheet')).toHaveCount(0);
  };
  await pick('eventtype', 'Group');
  await pick('groupcourse', 'Life between the tides');
  // A group event without a group can't be saved; the button waits for the choice below.
  await expect(shown(page).getByRole('button', { name: 'Save' })).toBeDisabled();
  await pick('group', 'Limpets');
  await save(page, 'Feed the limpets');
  await row(page, 'Feed the limpets').click();
  await expect(shown(page)).toContainText('Limpets');
  // Asks the site as a student, apart from the teacher's page, so the event must have arrived
  // there and be visible to the group.
  const { event } = await elsewhere(site, 'student', 'core_calendar_get_calendar_event_by_id', { eventid: '1001' });
  expect(event).toMatchObject({ name: 'Feed the limpets', groupname: 'Limpets' });
});

/** Taps on the reminder of an event as if it were shown now. */
async function tapReminder(page: Page, name: string): Promise<void> {
  // Polls the reminders stored in the page until one has this title, since scheduling may end
  // after the event is on the screen. An empty store counts as an empty list.
  const handle = await page.waitForFunction((wanted) => {
    const stored = localStorage.getItem('CoreLocalNotificationsScheduled') ?? '[]';
    return (JSON.parse(stored) as { title: string }[]).find(({ title }) => title === wanted);
  }, name);
  const reminder = await handle.jsonValue();
  const [worker] = page.context().serviceWorkers();
  // Runs inside the service worker, where a tap on a notification is handled. The reminder is
  // handed over as data because the function can't see the variables of the test.
  await worker.evaluate(async (data) => {
    const scope = self as unknown as { registration: ServiceWorkerRegistration };
    await scope.registration.showNotification('', { tag: 'tapped', data });
    // `showNotification` doesn't return the notification, so it is fetched again by its tag to put
    // it into the event.
    const [notification] = await scope.registration.getNotifications({ tag: 'tapped' });
    const NotificationEvent = Reflect.get(self, 'NotificationEvent') as new (type: string, init: object) => Event;
    // The browser gives tests no way to tap a notification, so the event of a tap is made by hand
    // and sent to the worker's own listeners.
    self.dispatchEvent(new NotificationEvent('notificationclick', { notification }));
  }, reminder);
}

test('the device reminds at the usual time, at others and not at all, and a tap opens the event', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openCalendar(page);
  await openDay(page, inDays(1));
  await row(page, 'Dentist').click();
  // One hour before the event, which begins at 15:30.
  await expect(shown(page)).toContainText(/Default: .*14:30/);
  // Leaves the event first; otherwise the text would be on the screen whether the tap worked or
  // not.
  await page.getByRole('tab', { name: 'Home' }).click();
  await tapReminder(page, 'Dentist');
  await expect(shown(page)).toContainText('Quay Street 4');

  await shown(page).getByRole('button', { name: 'Add a reminder' }).click();
  await shown(page).getByRole('button', { name: 'Add', exact: true }).click();
  // One button for the default reminder and one for the reminder just added.
  await expect(shown(page).getByRole('button', { name: 'Delete' })).toHaveCount(2);
  // The same event is open in both tabs.
  const inHome = await shown(page).elementHandle();
  await page.getByRole('tab', { name: 'Calendar' }).click();
  await inHome?.waitForElementState('hidden');
  await back(page);
  await choose(page, 'Settings');
  await shown(page).locator('ion-select').click();
  await page.locator('ion-action-sheet').getByText('Disabled').click();
  await back(page);
  await row(page, 'Dentist').click();
  // Switching off the default takes away that reminder alone; the one added by hand stays until it
  // is deleted below.
  await expect(shown(page).getByRole('button', { name: 'Delete' })).toHaveCount(1);
  await shown(page).getByRole('button', { name: 'Delete' }).click();
  await expect(shown(page).getByRole('button', { name: 'Delete' })).toHaveCount(0);
});
