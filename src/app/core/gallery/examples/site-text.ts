/*
 * Shows how core-format-text treats HTML as a site might deliver it: whole, cut to a height,
 * stripped to words, and from right to left. One long text serves the three shortened examples, so
 * they differ only by their inputs. The other, with a bit of everything, is built from strings and
 * from pictures made on the spot, which need no image files.
 */
import { Component } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { GalleryState } from '../state';

/**
 * Makes an SVG picture as a data address. The encoding is needed twice over: a bare # of the
 * colour would end the address as a fragment, and a double quote would end the `src` attribute it
 * is put into. '#0a5c55' becomes '%230a5c55'.
 */
const picture = (width: number, height: number, colour: string): string =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="${colour}"/><circle cx="70%" cy="30%" r="12%" fill="#ffffff88"/></svg>`,
  )}`;

/**
 * The line break inside the paragraph counts as a space in HTML.
 */
const paragraph = `<p>The tide comes in twice a day. Whoever walks out to the rocks must know the table and the wind, and must be
  back before the channel fills: the water rises faster than a person walks.</p>`;

@Component({
  selector: 'app-gallery-site-text',
  imports: [CoreFormatTextDirective, GalleryState],
  template: `
    <app-gallery-state name="All sorts of content">
      <div class="paper"><core-format-text [text]="allSorts" [filter]="true" /></div>
    </app-gallery-state>
    <app-gallery-state name="Cut on small windows, with a way to the rest">
      <div class="paper"><core-format-text maxHeight="80" [text]="long" /></div>
    </app-gallery-state>
    <app-gallery-state name="Cut everywhere, and opened on a page of its own">
      <div class="paper"><core-format-text maxHeight="80" fullOnClick="true" [text]="long" /></div>
    </app-gallery-state>
    <app-gallery-state name="Words only, in one line, with the searched one marked">
      <div class="paper"><core-format-text clean="true" singleLine="true" highlight="tide" [text]="long" /></div>
    </app-gallery-state>
    <app-gallery-state name="From right to left">
      <div class="paper"><core-format-text text="<p dir='rtl'>البحر هادئ هذا المساء.</p>" /></div>
    </app-gallery-state>
  `,
  styles: `
    .paper {
      padding: var(--core-space-4);
      background: var(--ion-item-background, #ffffff);
      border-radius: var(--core-radius);
    }
  `,
})
export class SiteTextExample {
  /**
   * Four paragraphs give `maxHeight="80"` something to cut. The word 'tide' occurs once in each,
   * so the highlighted example has four places to mark.
   */
  protected readonly long = paragraph.repeat(4);
  /**
   * Backslashes are doubled because this is a template literal: `\\(` reaches the page as `\(`,
   * which opens a formula. A `$$` stays as it is, but a dollar sign followed by a brace would
   * start an expression. The lines inside `pre` begin at the margin since spaces there would be
   * shown. Some parts hang together: the link to `#formulas` needs the heading's id, both radio
   * buttons share a name so that only one can be chosen, and each `width` repeats the one given to
   * `picture`.
   */
  protected readonly allSorts = `
    <h3>Pictures</h3>
    <p><img src="${picture(1600, 400, '#0a5c55')}" alt="A wide coast" width="1600"></p>
    <p><img src="${picture(120, 90, '#8a6d3b')}" alt="A stone" width="120" style="float: right; margin: 0 0 1em 1em">
      This stone was found near the old pier, below the third lamp, on a morning without wind. Whoever knows what it is
      made of may keep it. All others put it back where the children can find it.</p>
    <h3>An embedded document</h3>
    <iframe src="/files/Tide%20table%20for%20the%20harbour.pdf" width="400" height="600"></iframe>
    <h3>Links and words</h3>
    <ul><li><a href="https://tides.example/">Another site</a></li><li><a href="#formulas">Down to the formulas</a></li>
      <li>A word with a <span data-toggle="tooltip" data-html="true" title="Twice a day, with the <b>moon</b>.">tooltip</span></li></ul>
    <blockquote>The sea, once it casts its spell, holds one in its net of wonder forever.</blockquote>
    <h3 id="formulas">Formulas</h3>
    <p>Inside a line \\( v = \\sqrt{g \\, d} \\) and on its own: $$\\int_0^T A \\sin(\\omega t)\\,dt = \\frac{A}{\\omega}\\left(1 - \\cos(\\omega T)\\right)$$</p>
    <h3>Tables and code</h3>
    <table class="generaltable"><caption>Water temperature</caption><thead><tr><th>Month</th><th>Pier</th><th>Rock pool</th><th>Deep channel</th><th>Remarks of the harbour master</th></tr></thead>
    <tbody><tr><td>January</td><td>7.1 °C</td><td>4.0 °C</td><td>8.2 °C</td><td>Ice on the pools for two days</td></tr>
    <tr><td>July</td><td>16.4 °C</td><td>22.8 °C</td><td>13.9 °C</td><td>First jellyfish</td></tr></tbody></table>
    <pre><code>for (const pool of pools) {
  console.log(pool.name, pool.temperature, pool.depth, pool.salt);
}</code></pre>
    <h3>A question</h3>
    <p><label>How high is the tide? <input type="text" size="4"></label> <select aria-label="Unit"><option>metres</option><option>feet</option></select></p>
    <p><label><input type="radio" name="a"> It rises</label><br><label><input type="radio" name="a"> It falls</label></p>`;
}
