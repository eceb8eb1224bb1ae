/*
 * Answers what a client app asks about the site as a whole: its public settings, its configuration
 * values, a batch of other calls, and a key for signing in on the web. Each function registers a
 * handler that reads the world carried by the call and returns a plain record. The batch hands
 * each entry back to the registry, so an entry runs with the caller's identity but with text
 * settings of its own.
 */
import { attempt, SiteError } from '../errors.ts';
import { callFunction, define, defineOpen } from '../registry.ts';
import { list, optional, record, text, oneOf } from '../schema.ts';
import { configValue } from '../settings.ts';
import { SYSTEM_CONTEXT } from '../school/school.ts';

// The answer depends on the site and its address alone, since the handler takes no person from the
// call. Flags leave as numbers, so a setting that is true is sent as 1.
defineOpen('tool_mobile_get_public_config', {}, (_, { world, root }) => {
  const { settings } = world;
  const { config } = settings;
  return {
    wwwroot: root,
    httpswwwroot: root,
    sitename: settings.siteName,
    guestlogin: 0,
    rememberusername: 2,
    authloginviaemail: 0,
    registerauth: settings.signUp ? 'email' : '',
    forgottenpasswordurl: '',
    authinstructions: '<p>New here? Ask the office for your user name.</p>',
    authnoneenabled: 0,
    enablewebservices: Number(settings.webServices),
    enablemobilewebservice: Number(settings.mobileService),
    maintenanceenabled: Number(settings.maintenance),
    maintenancemessage: settings.maintenanceMessage,
    logourl: `${root}/pluginfile.php/${SYSTEM_CONTEXT}/core_admin/logo/0/logo.svg`,
    compactlogourl: `${root}/pluginfile.php/${SYSTEM_CONTEXT}/core_admin/logo/0/logo.svg`,
    typeoflogin: settings.loginType,
    launchurl: `${root}/admin/tool/mobile/launch.php`,
    mobilecssurl: '',
    identityproviders: settings.identityProviders
      ? [
          {
            name: 'Ferry Pass',
            iconurl: `${root}/theme/image.php/harbour/core/1/i/ferry`,
            url: `${root}/auth/oauth2/login.php?id=1&wantsurl=%2F&sesskey=demo`,
          },
        ]
      : [],
    country: 'GB',
    agedigitalconsentverification: settings.ageCheck,
    supportname: 'School office',
    supportemail: 'office@harbour.example',
    autolang: 1,
    lang: 'en',
    langmenu: 1,
    langlist: '',
    locale: '',
    tool_mobile_minimumversion: config.tool_mobile_minimumversion,
    tool_mobile_iosappid: config.tool_mobile_iosappid,
    tool_mobile_androidappid: config.tool_mobile_androidappid,
    tool_mobile_setuplink: config.tool_mobile_setuplink,
    tool_mobile_disabledfeatures: config.tool_mobile_disabledfeatures,
    warnings: [],
  };
});

// Each value goes through configValue together with the root, rather than straight out of the
// config object.
define(
  'tool_mobile_get_config',
  { section: optional(text, '') },
  (_, { world: { settings }, root }) => ({
    settings: Object.keys(settings.config).map((name) => ({ name, value: configValue(settings, name, root) })),
    warnings: [],
  }),
  { always: true },
);

/**
 * These are strings, and '0' is truthy in JavaScript, so the handler has to compare with '1'.
 */
const yesOrNo = optional(oneOf('0', '1'), '0');

define(
  'tool_mobile_call_external_functions',
  {
    requests: list(
      record({
        function: text,
        arguments: optional(text, '{}'),
        settingraw: yesOrNo,
        settingfileurl: optional(oneOf('0', '1'), '1'),
        settingfilter: yesOrNo,
        settinglang: optional(text, ''),
      }),
    ),
  },
  async ({ requests }, call) => {
    const { faults } = call.world;
    // Takes a planned fault that cuts the batch short, matched against the names of the requested
    // functions.
    const short = faults.take(
      ['short'],
      '',
      requests.map((request) => request.function),
    );
    const responses = [];
    // Without a fault the end is undefined and the whole list runs. With answers set to 2, five
    // requests give two responses; with answers left out, none.
    for (const request of requests.slice(0, short ? (short.answers ?? 0) : undefined)) {
      // A fresh copy for each request keeps its settings from reaching the next one. An empty
      // language falls back to that of the outer call.
      const visit = {
        ...call,
        filter: request.settingfilter === '1',
        fileUrls: request.settingfileurl === '1',
        lang: request.settinglang || call.lang,
      };
      // The nesting check and JSON.parse sit inside the callback, so what they throw belongs to
      // this request. Awaiting here runs requests in order, and later ones see the changes made by
      // earlier ones.
      const outcome = await attempt(() => {
        if (request.function === 'tool_mobile_call_external_functions') {
          throw new SiteError('invalidparameter', 'A batch can’t hold a batch');
        }
        return callFunction(visit, '', request.function, JSON.parse(request.arguments));
      });
      // A response carries no function name, so clients match it to its request by position. The
      // payload is JSON inside a string and needs a second parse.
      responses.push(
        'failure' in outcome
          ? { error: true, exception: JSON.stringify(outcome.failure) }
          : { error: false, data: JSON.stringify(outcome.data) },
      );
    }
    return { responses };
  },
  { always: true },
);

define(
  'tool_mobile_get_autologin_key',
  { privatetoken: text },
  ({ privatetoken }, { world, person, token, root }) => {
    // Must come before issueKey: the private token has to belong with the token of this very call.
    if (!world.accounts.ownsPrivateToken(token ?? '', privatetoken)) {
      throw new SiteError(
        'invalidprivatetoken',
        'Invalid private token. Token should not be empty or passed via GET parameter.',
      );
    }
    return {
      key: world.accounts.issueKey(person),
      autologinurl: `${root}/admin/tool/mobile/autologin.php`,
      warnings: [],
    };
  },
  { always: true },
);
