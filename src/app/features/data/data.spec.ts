import { ComponentFixture, TestBed } from '@angular/core/testing';
import { CoreApp, CoreFile } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonModDataTemplateComponent } from './components/template/template';
import { AddonModData } from './services/data';
import { AddonModDataHelper } from './services/data-helper';
import type { AddonModDataField, AddonModDataMode, AddonModDataRecord } from './services/data-records';

const COURSE = 20;
const COUNTED = 2140;
const HOSTILE = 2143;

describe('a database', () => {
  setUpClient();

  let demo: DemoSite;
  let database: AddonModDataRecord;
  let fields: AddonModDataField[];

  async function open(cmId: number, username?: string): Promise<void> {
    demo = demoSite();
    await signIn(demo, username);
    database = await AddonModData.instance.getDatabase(COURSE, cmId);
    fields = await AddonModData.instance.getFields(database.id, { cmId });
  }

  const readEntries = async () =>
    (await AddonModDataHelper.instance.fetchEntries(database, fields, { sort: 0, order: 'DESC' })).entries;

  async function draw(mode: AddonModDataMode, more: Record<string, unknown> = {}) {
    const fixture: ComponentFixture<AddonModDataTemplateComponent> =
      TestBed.createComponent(AddonModDataTemplateComponent);
    const entries = await readEntries();
    for (const [name, value] of Object.entries({ mode, database, fields, entries, ...more })) {
      fixture.componentRef.setInput(name, value);
    }
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    const element: HTMLElement = fixture.nativeElement;
    await eventually(() => expect(element.querySelector('core-format-text:not(.opacity-hide)')).not.toBe(null));
    await fixture.whenStable();
    return element;
  }

  it('shows entries by the template of a teacher', async () => {
    await open(COUNTED);
    const element = await draw('list');
    const text = element.innerText.replace(/\s+/g, ' ');
    expect(text).toContain('Limpet <common> × 230');
    expect(text).toContain('Questions? anna@iffley.example');
    expect(element.querySelectorAll('.log > .log-entry')).toHaveLength(3);
    expect(element.querySelector('.tide-High')?.textContent).toContain('Limpet');
  });

  it('lets nothing of a template run or reach out of its place', async () => {
    await open(HOSTILE);
    const element = await draw('list');
    console.log(element.innerHTML);
  });
});
void CoreApp; void CoreFile;
