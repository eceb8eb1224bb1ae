/*
 * Checks which groups an activity offers, first against a demo site and then against a fake one.
 * The demo suite signs in and shows that an answer once read is still there offline. The second
 * suite replaces `getSite`, so that every read is noted in `asked` and answered from `answers` by
 * the name of its method. Each of its tests that reads sets `answers` before calling the service.
 */
import { TestBed } from '@angular/core/testing';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreGroups, CoreActivityAllowedGroupsResult, CoreActivityGroupsInfo } from './groups';
import { CoreSitesProvider } from './sites';
import { ReadingStrategy } from './sites/reading-strategy';

const ALL = { id: 0, name: 'All participants' };
const RED = { id: 4, name: 'Red' };
const BLUE = { id: 7, name: 'Blue' };

describe('groups of a site', () => {
  setUpClient();

  it('are offered to the student, and known without a network', async () => {
    const site = await signIn(demoSite());
    // The activity is found by its name in the user's first course, so the test depends on no
    // fixed id.
    const sections = await site.read<{ modules: { id: number; name: string }[] }[]>('core_course_get_contents', {
      courseid: (await site.read<{ id: number }[]>('core_enrol_get_users_courses', { userid: site.getUserId() }))[0].id,
    });
    const essay = sections.flatMap(({ modules }) => modules).find(({ name }) => name === 'Your first transect')!;

    const info = await CoreGroups.instance.getActivityGroupInfo(essay.id);
    expect(info).toMatchObject({ visibleGroups: true, separateGroups: false });
    expect(info.groups.length).toBeGreaterThan(1);
    const [own] = await CoreGroups.instance.getAllUserGroups();
    expect(info.groups.map(({ id }) => id)).toContain(own.id);

    // The stored answers are marked as out of date first. Offline they must be used all the same,
    // while `OnlyNetwork` must fail instead of falling back to them.
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    CoreApp.instance.setForceOffline(true);
    expect(await CoreGroups.instance.getActivityGroupInfo(essay.id)).toEqual(info);
    await expect(
      CoreGroups.instance.getActivityGroupInfo(essay.id, { readingStrategy: ReadingStrategy.OnlyNetwork }),
    ).rejects.toThrow();
  });
});

describe('groups', () => {
  setUpClient();

  let answers: Record<string, object>;
  let asked: [string, object][];
  beforeEach(() => {
    asked = [];
    const site = {
      getUserId: () => 3,
      read: async (method: string, data: object) => {
        asked.push([method, data]);
        return answers[method];
      },
    };
    // The service gets every site through this method, so replacing it is enough to keep all reads
    // away from a real site. The same fake comes back for any site id.
    TestBed.inject(CoreSitesProvider).getSite = async () => site as never;
  });

  // Group mode, the site's answer, and the info expected from it. When `canaccessallgroups` is
  // missing, the mode decides: visible groups get the entry for all participants, separate groups
  // don't. When it is there it wins, so `false` keeps the entry out even in mode 2. Without any
  // group the entry isn't added, although the user could access all, and both flags are false.
  it.each<[string, number, Partial<CoreActivityAllowedGroupsResult>, CoreActivityGroupsInfo]>([
    [
      'separate groups, all of them open to the user',
      1,
      { groups: [RED, BLUE], canaccessallgroups: true },
      { groups: [ALL, RED, BLUE], separateGroups: true, visibleGroups: false, defaultGroupId: 0 },
    ],
    [
      'separate groups, one of them the user’s own',
      1,
      { groups: [RED], canaccessallgroups: false },
      { groups: [RED], separateGroups: true, visibleGroups: false, defaultGroupId: 4 },
    ],
    [
      'separate groups on an old site',
      1,
      { groups: [RED] },
      { groups: [RED], separateGroups: true, visibleGroups: false, defaultGroupId: 4 },
    ],
    [
      'visible groups on an old site',
      2,
      { groups: [RED] },
      { groups: [ALL, RED], separateGroups: false, visibleGroups: true, defaultGroupId: 0 },
    ],
    [
      'visible groups, not all of them open to the user',
      2,
      { groups: [RED], canaccessallgroups: false },
      { groups: [RED], separateGroups: false, visibleGroups: true, defaultGroupId: 4 },
    ],
    [
      'separate groups without any for the user',
      1,
      { groups: [], canaccessallgroups: true },
      { groups: [], separateGroups: false, visibleGroups: false, defaultGroupId: 0 },
    ],
  ])('offers %s', async (_name, groupmode, allowed, expected) => {
    answers = { core_group_get_activity_groupmode: { groupmode }, core_group_get_activity_allowed_groups: allowed };
    expect(await CoreGroups.instance.getActivityGroupInfo(9)).toEqual(expected);
    // The first read asks for the mode, the second for the groups. User 3 is the fake site's own
    // user, filled in because no `userId` was given.
    expect(asked[1]).toEqual(['core_group_get_activity_allowed_groups', { cmid: 9, userid: 3 }]);
  });

  it('asks for no groups where an activity has none, or where the site doesn’t say', async () => {
    answers = { core_group_get_activity_groupmode: { groupmode: 0 } };
    expect((await CoreGroups.instance.getActivityGroupInfo(9)).groups).toEqual([]);
    expect(await CoreGroups.instance.getActivityAllowedGroupsIfEnabled(9, { siteId: 'site' })).toEqual({ groups: [] });
    // An answer without a mode is an error, unlike mode 0. `activityHasGroups` turns that error
    // into false, `getActivityGroupInfo` passes it on.
    answers = { core_group_get_activity_groupmode: {} };
    expect(await CoreGroups.instance.activityHasGroups(9)).toBe(false);
    await expect(CoreGroups.instance.getActivityGroupInfo(9)).rejects.toThrow('Activity group mode not found.');
    expect(asked.map(([method]) => method)).not.toContain('core_group_get_activity_allowed_groups');
  });

  // An offered group comes back in the type it was given, so '7' stays a string. Group 5 isn't
  // offered and 0 is no real group, so both give way to the default, 4.
  it.each<[number | string, number | string]>([
    [7, 7],
    ['7', '7'],
    [5, 4],
    [0, 4],
    ['', 4],
  ])('a remembered group %j becomes %j', (remembered, expected) => {
    const info = { groups: [RED, BLUE], separateGroups: true, visibleGroups: false, defaultGroupId: 4 };
    expect(CoreGroups.instance.validateGroupId(remembered, info)).toBe(expected);
  });

  it('joins the groups of several courses in their order', async () => {
    answers = { core_group_get_course_user_groups: { groups: [RED] } };
    // Both courses answer with the same group, and it stays in the list twice: nothing is merged.
    expect(await CoreGroups.instance.getUserGroups([{ id: 2 }, { id: 5 }])).toEqual([RED, RED]);
    expect(asked.map(([, data]) => data)).toEqual([
      { userid: 3, courseid: 2 },
      { userid: 3, courseid: 5 },
    ]);
    // No courses give an empty list, not a failure.
    expect(await CoreGroups.instance.getUserGroups([])).toEqual([]);
  });
});
