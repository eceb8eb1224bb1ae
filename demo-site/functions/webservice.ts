import { define, offered } from '../registry.ts';
import type { Visit } from '../registry.ts';
import { list, optional, text } from '../schema.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { context } from '../school/school.ts';

/** Address of somebody's picture, or of the drawing for those who have none. */
export function pictureUrl(visit: Visit, person: Person, size: 'f1' | 'f2' = 'f1'): string {
  if (!person.hasPicture) return `${visit.root}/theme/image.php/harbour/core/1/u/${size}`;
  return `${visit.root}/pluginfile.php/${context.person(person.id)}/user/icon/${size}.png?rev=${person.pictureRevision}`;
}

define(
  'core_webservice_get_site_info',
  { serviceshortnames: optional(list(text), []) },
  (_, call) => {
    const { world, person, root } = call;
    const { settings } = world;
    const names = offered(world, call.token ?? '');
    return {
      sitename: settings.siteName,
      username: person.username,
      firstname: person.firstname,
      lastname: person.lastname,
      fullname: fullName(person),
      lang: person.lang,
      userid: person.id,
      siteurl: root,
      userpictureurl: pictureUrl(call, person),
      functions: [...names, ...settings.extraFunctions].map((name) => ({ name, version: settings.version })),
      downloadfiles: Number(settings.downloads),
      uploadfiles: Number(settings.uploads),
      release: settings.release,
      version: settings.version,
      mobilecssurl: '',
      advancedfeatures: Object.entries(settings.features).map(([name, value]) => ({ name, value })),
      usercanmanageownfiles: true,
      userquota: 104857600,
      usermaxuploadfilesize: 104857600,
      userhomepage: 1,
      userprivateaccesskey: person.fileKey,
      siteid: 1,
      sitecalendartype: 'gregorian',
      usercalendartype: 'gregorian',
      userissiteadmin: person.manager,
      theme: 'harbour',
    };
  },
  { always: true },
);
