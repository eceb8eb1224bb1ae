/*
 * Measures how long a long text takes from being set until its pictures are decoded and its layout
 * is done. A first showing fills the screen component, and the HTML it produced is kept as the
 * reference. From then on one side renders the raw text through the directive, while the other
 * puts the finished HTML into a plain element. Both are emptied by the same step, so that each
 * showing starts from nothing.
 */
import { ApplicationRef, Component, createComponent, signal } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFilepool } from '@/services/filepool';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, compare } from './benchmark';

const PICTURES = 100;
const LINKS = 500;
const LENGTH = 200_000;

class App extends makeSingleton(ApplicationRef) {}

@Component({
  selector: 'app-bench-text',
  imports: [CoreFormatTextDirective],
  template: '<core-format-text [text]="text()" (afterRender)="rendered()" />',
})
class TextScreen {
  readonly text = signal('');
  rendered: () => void = () => undefined;
}

function makeText(files: string): string {
  const pieces = Array.from({ length: LINKS }, (_, index) => {
    const link = `<a href="/mod/page/view.php?id=${index}">Page ${index}</a>`;
    // 500 links to 100 pictures makes one picture in every fifth paragraph: 0, 5, 10 and so on.
    // The copy number gives each picture an address of its own, so they are 100 files and not one.
    const picture = index % (LINKS / PICTURES) ? '' : `<img src="${files}/small.png?copy=${index}" alt="A stone">`;
    return `<p><b>${index}</b> ${link} ${picture} `;
  });
  const filler = 'The tide comes in twice a day, and whoever walks out must know the table. ';
  // The characters left for filler once the links, the pictures and the closing tags are counted.
  const room = LENGTH - pieces.join('').length - LINKS * '</p>'.length;
  // repeat drops the fraction, so the text ends a little below LENGTH. With room for 150,000
  // characters, a paragraph gets 300, and at 74 characters a sentence 4.05 becomes 4 repeats. The
  // pieces must leave room, as repeat throws on a negative count.
  return pieces.map((piece) => `${piece}${filler.repeat(room / LINKS / filler.length)}</p>`).join('');
}

export const benchmarks: Benchmark[] = [
  {
    name: `showing a text of the site with ${PICTURES} pictures and ${LINKS} links, against setting the same cleaned HTML`,
    atMost: 3,
    measure: async ({ site }) => {
      const { token, privateToken } = await CoreSites.instance.getUserToken(site, 'student', 'school');
      const siteId = await CoreSites.instance.newSite(site, token, privateToken);
      const text = makeText(`${site}/webservice/pluginfile.php/21004/mod_page/content/0`);
      // Read before: every picture is on the device.
      for (const [, url] of text.matchAll(/src="([^"]+)"/g)) {
        await CoreFilepool.instance.downloadUrl(siteId, url, false);
      }

      const screen = createComponent(TextScreen, { environmentInjector: App.instance.injector });
      App.instance.attachView(screen.hostView);
      const reference = document.createElement('div');
      document.body.append(screen.location.nativeElement, reference);
      const element: HTMLElement = screen.location.nativeElement.querySelector('core-format-text');

      const set = async (value: string): Promise<void> => {
        // Setting a signal to the value it has changes nothing, so no afterRender would follow and
        // the wait would never end.
        if (screen.instance.text() !== value) {
          // The handler is in place before the text changes, so the event cannot be missed.
          const rendered = new Promise<void>((resolve) => (screen.instance.rendered = resolve));
          screen.instance.text.set(value);
          await rendered;
        }
      };
      const show = async (): Promise<void> => {
        await set(text);
        await allLoaded(element);
      };

      await show();
      // Taken after the first showing, so the reference gets what the directive made of the text
      // and not the raw text.
      const cleaned = element.innerHTML;
      // Pictures loaded over the network would make both sides depend on the connection.
      if (element.querySelectorAll('img[src*="/device/"]').length !== PICTURES) {
        throw new Error('The pictures do not come from the device');
      }
      const ratio = await compare(
        show,
        async () => {
          reference.innerHTML = cleaned;
          await allLoaded(reference);
        },
        15,
        async () => {
          await set('');
          reference.replaceChildren();
        },
      );
      screen.destroy();
      reference.remove();
      return ratio;
    },
  },
];

/** Every picture is there, and all has its place. */
async function allLoaded(element: HTMLElement): Promise<void> {
  // decode rejects for a picture that cannot be shown, so a broken one ends the benchmark instead
  // of making it faster.
  await Promise.all(Array.from(element.querySelectorAll('img'), (image) => image.decode()));
  // Asking for the position forces the browser to do the layout now, within the measured time.
  element.getBoundingClientRect();
}
