/*
 * Plays an H5P activity in a page of its own and takes in its results at the same address. The
 * page joins the small kit, the sample library and the activity's content in one script. When the
 * content triggers an event with data, the kit posts the statements back, and `embed` passes them
 * to `report` after the same checks as for showing.
 */
import { findPackage, report } from '../functions/h5pactivity.ts';
import type { Statement } from '../functions/h5pactivity.ts';
import type { Reply } from '../http.ts';
import { ZONES_LIBRARY, ZONES_STYLE } from '../school/activities/h5pactivity.ts';
import { context } from '../school/school.ts';
import { page } from './page.ts';
import { askToSignIn } from './visit.ts';
import type { PageVisit } from './visit.ts';

/** As much of a kit as the sample packages need. */
const KIT = `
window.H5P = {};
H5P.EventDispatcher = function () {};
H5P.EventDispatcher.prototype = {
  createXAPIEventTemplate: function (verb) {
    var statement = { actor: {}, verb: { id: 'http://adlnet.gov/expapi/verbs/' + verb }, object: { id: place, definition: {} }, result: {} };
    return { data: { statement: statement }, setScoredResult: function (raw, max, _, completion, success) {
      statement.result = { score: { raw: raw, max: max }, completion: completion, success: success };
    } };
  },
  trigger: function (event) {
    parent.postMessage({ context: 'h5p', action: 'resize', scrollHeight: document.body.scrollHeight }, '*');
    if (!event.data || !tracked) return;
    var data = this.getXAPIData();
    var statements = [data.statement].concat(data.children.map(function (child, index) {
      child.statement.object.id = place + '?subContentId=' + index;
      return child.statement;
    }));
    fetch(location.href, { method: 'POST', headers: { 'content-type': 'application/x-www-form-urlencoded' }, body: 'statements=' + encodeURIComponent(JSON.stringify(statements)) });
  }
};`;

/** The site's own player: /h5p/embed.php?url=<package>&component=... */
function embed(visit: PageVisit): Reply {
  const { world, root, person } = visit;
  if (!person) return askToSignIn(visit);
  // The kit posts to location.href, so the package's address is in the query for results too.
  const found = findPackage(world, visit.request.query.get('url') ?? '');
  if (!found || !world.school.mayOpen(person, found.activity)) return page('H5P', '<p>H5P file not found</p>');
  if (visit.posted) {
    report(world, root, person, JSON.parse(visit.value('statements')) as Statement[]);
    return page('H5P', '');
  }
  const { activity } = found;
  // A "<" in the content could end the script element early; the escape means the same sign inside
  // a JSON string.
  const script = (value: unknown): string => JSON.stringify(value).replaceAll('<', '\\u003c');
  // The order matters: the div must exist before the script looks for it, and the kit defines H5P
  // before the library. Without `component` in the query, `tracked` is false: the kit still
  // reports its height but sends no results.
  return page(
    activity.name,
    `<style>${ZONES_STYLE}</style><div id="content"></div><script>
var place = ${script(`${root}/xapi/activity/${context.activity(activity.id)}`)}, tracked = ${visit.request.query.has('component')};
${KIT}${ZONES_LIBRARY}
new H5P.ShoreZones(${script(activity.settings.content)}).attach([document.getElementById('content')]);
</script>`,
  );
}

export const H5P_PAGES: Readonly<Record<string, (visit: PageVisit) => Reply>> = { '/h5p/embed.php': embed };
