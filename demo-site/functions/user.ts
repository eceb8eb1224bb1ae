import { define } from '../registry.ts';

define(
  'core_user_agree_site_policy',
  {},
  (_, { world, person }) => {
    const warning = (warningcode: string, message: string) => ({
      status: false,
      warnings: [{ item: 'user', itemid: person.id, warningcode, message }],
    });
    if (!world.settings.config.sitepolicy)
      return warning('nositepolicy', 'The site does not have a site policy configured.');
    if (person.policyAgreed) return warning('alreadyagreed', 'The user already agreed the site policy.');
    person.policyAgreed = true;
    return { status: true, warnings: [] };
  },
  { always: true },
);
