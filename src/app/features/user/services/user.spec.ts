/*
 * Runs the two user services against a demo site, from its answers up to the words that people
 * read. Tests that ask the site sign in first; the last one only puts addresses together and does
 * without.
 */
import { CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreUser, CoreUserHelper, CoreUserNotEnrolledError } from '../index';

const COURSE = 2;
const TEACHER = 4;
const FORMER = 34;

describe('people', () => {
  setUpClient();

  it('have roles in a course, and none on the site', async () => {
    await signIn(demoSite());
    const inCourse = await CoreUser.instance.getUserProfile(TEACHER, COURSE);
    // The home page of the site counts as no course, so this reads a plain site profile. Missing
    // or empty roles both become an empty text.
    const onSite = await CoreUser.instance.getUserProfile(TEACHER, CoreSites.instance.getCurrentSiteHomeId());
    expect(CoreUserHelper.instance.getRoleListText(inCourse.roles)).toBe('Teacher');
    expect(CoreUserHelper.instance.getRoleListText(onSite.roles)).toBe('');
  });

  it('who are gone, or not in the course, are told apart', async () => {
    await signIn(demoSite(), 'admin');
    await expect(CoreUser.instance.getUserProfile(FORMER)).rejects.toMatchObject({ errorcode: 'userdeleted' });
    const archivist = 35;
    await expect(CoreUser.instance.getUserProfile(archivist, COURSE)).rejects.toBeInstanceOf(CoreUserNotEnrolledError);
    // What they wrote in the course keeps its author.
    const found = await CoreUser.instance.findUsers([archivist, TEACHER, FORMER, TEACHER], COURSE);
    // Four ids give two people: the repeated teacher is asked for once, the deleted account is
    // dropped, and the archivist is found by the second try, which leaves out the course.
    expect([...found.values()].map(({ fullname }) => fullname)).toEqual(['Edda Lind', 'Daniel Weiss']);
  });

  it('are listed in batches, and found by a part of their name', async () => {
    await signIn(demoSite());
    const first = await CoreUser.instance.getCourseParticipants(COURSE);
    // The second batch starts behind those already read. It must hold fewer than 20 people, since
    // a full batch reports that more can be loaded.
    const last = await CoreUser.instance.getCourseParticipants(COURSE, first.participants.length);
    expect([first.canLoadMore, last.canLoadMore]).toEqual([true, false]);
    const ids = [...first.participants, ...last.participants].map(({ id }) => id);
    expect(new Set(ids).size).toBe(ids.length);
    expect(ids).toContain(TEACHER);
    const found = await CoreUser.instance.searchCourseParticipants(COURSE, 'weis');
    expect(found.participants.map(({ id }) => id)).toEqual([TEACHER]);
  });

  it('choose how they want things, and can forget it again', async () => {
    await signIn(demoSite());
    const name = 'forum_displaymode';
    expect(await CoreUser.instance.getUserPreference(name)).toBeNull();
    await CoreUser.instance.setUserPreferences({ [name]: 3 });
    // The number 3 comes back as a string.
    expect(await CoreUser.instance.getUserPreference(name)).toBe('3');
    await CoreUser.instance.setUserPreferences({ [name]: undefined });
    expect(await CoreUser.instance.getUserPreference(name)).toBeNull();
  });

  it.each([
    ['Pier 3', 'Bristol', 'GB', 'Pier 3, Bristol, United Kingdom'],
    ['Pier 3', '', undefined, 'Pier 3'],
    ['', 'Bristol', 'GB', ''],
  ])('live at "%s", "%s", %s', (address, city, country, text) => {
    expect(CoreUserHelper.instance.getAddressText(address, city, country)).toBe(text);
  });
});
