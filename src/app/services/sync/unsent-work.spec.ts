/*
 * Checks the HTML summary of unsent work against the database of a signed-in demo site: empty
 * while nothing waits, then a count, with quotes only where outbox entries have words.
 */
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { registerSiteSchema, siteSchemas } from '../sites/schemas';
import { CoreOutbox } from './outbox';
import { describeUnsentWork } from './unsent-work';

describe('who is about to delete an account', () => {
  setUpClient();

  // An entry without words still counts, hence 2 with one quote. The last text has 58 + 2 + 1 = 61
  // characters once its entities are decoded, one over the limit of 60, so only the y gives way to
  // the ellipsis; escaping comes after the cut and leaves both ampersands whole.
  it('reads how much would be lost, and how the latest of it begins', async () => {
    const site = await signIn(demoSite());
    expect(await describeUnsentWork(site.getId())).toBe('');

    const outbox = new CoreOutbox<object>('talk');
    await outbox.put({ item: 1, data: {}, about: { written: ['<p>Gulls &lt;3 <b>chips</b></p>'] } });
    await outbox.put({ item: 1, data: {}, about: { written: [] } });
    expect(await describeUnsentWork(site.getId())).toBe('<strong>Not sent yet: 2</strong><br>“Gulls &lt;3 chips”');

    await outbox.put({ item: 1, data: {}, about: { written: [`${'x'.repeat(58)}&amp;&amp;y`] } });
    expect(await describeUnsentWork(site.getId())).toContain(`“${'x'.repeat(58)}&amp;&amp;…”`);
  });

  // The schema is registered before signing in, as its table is counted from the first call on.
  // Its rows add to the number but give no quote. The registry is shared, so the entry is deleted
  // at the end: otherwise later calls would count that table too.
  it('reads also of what a feature keeps in a table of its own', async () => {
    const tables = [{ name: 'plays', columns: [{ name: 'id', type: 'INTEGER' as const, primaryKey: true }] }];
    registerSiteSchema({ name: 'Plays', version: 1, tables, unsentTables: ['plays'] });
    const site = await signIn(demoSite());
    expect(await describeUnsentWork(site.getId())).toBe('');
    await site.getDb().insertRecord('plays', { id: 1 });
    expect(await describeUnsentWork(site.getId())).toBe('<strong>Not sent yet: 1</strong>');
    siteSchemas.delete('Plays');
  });
});
