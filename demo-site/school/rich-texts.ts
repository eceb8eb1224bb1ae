/*
 * Provides two long HTML texts for course pages and the files that the first of them uses. The
 * first gathers ordinary content: media, links, frames, formulas, tables and several languages. In
 * the second, most elements would assign their own string to `escaped`, so the value found there
 * tells which one ran; the frames write to `parent`, so that it arrives in the page around them.
 * The texts and the file list are built once, when the module loads, and plan.ts puts the first
 * text and the files into the same page.
 */
import { readFileSync } from 'node:fs';
import { bytes } from '../content.ts';
import type { SchoolFile } from './courses.ts';
import { picture, song, textFile } from './samples.ts';

/**
 * Filled into ALL_SORTS as the module loads, whereas {site} has no dollar sign and stays in the
 * text as it is. What follows the placeholder is a URL path, so the link to 'Notes #1.txt' is
 * written Notes%20%231.txt: a bare # would cut the address off there.
 */
const FILES = '@@PLUGINFILE@@';

/** Everything that authors put into a text. */
export const ALL_SORTS = `
<h3>Pictures</h3>
<p><img src="${FILES}/wide.png" alt="A wide coast" width="1600" height="500"></p>
<p><img src="${FILES}/small.png" alt="A small stone" width="120" height="90" style="float: right; margin: 0 0 1em 1em">
This stone floats on the right. It was found near the old pier, below the third lamp, on a morning without wind.
Whoever knows what it is made of may keep it.</p>
<p><a href="${FILES}/wide.png"><img src="${FILES}/small.png" alt="A stone that links to the coast" width="120" height="90"></a></p>
<p style="background-image: url(${FILES}/small.png); padding: 2em">A text on a picture.</p>
<p><svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 60 20" width="180"><rect width="60" height="20" fill="#0a5c55"/><image href="${FILES}/small.png" x="2" y="2" width="21" height="16"/></svg></p>
<h3>Sound and film</h3>
<p><audio controls src="${FILES}/Waves.wav"></audio></p>
<p><video controls width="320" height="180" poster="${FILES}/small.png"><source src="${FILES}/tide.webm" type="video/webm"><track src="${FILES}/tide.vtt" kind="captions" srclang="en" label="English" default>Your browser shows no films.</video></p>
<h3>Links</h3>
<ul>
<li><a href="{site}/mod/page/view.php?id=201">A page of this course</a></li>
<li><a href="/course/view.php?id=3">An address without the site</a></li>
<li><a href="//tides.example/today">An address without the protocol</a></li>
<li><a href="#formulas">Down to the formulas</a></li>
<li><a href="${FILES}/Notes%20%231.txt">A file</a></li>
<li><a href="https://tides.example/" target="_blank">Another site</a></li>
<li><a href="#" onclick="window.open('{site}/frames/inner.html'); return false">A window opened by a click</a></li>
<li><a href="mailto:office@harbour.example">The school office</a></li>
</ul>
<h3>Frames</h3>
<p><iframe src="{site}/frames/outer.html" width="560" height="315" title="A page of this site"></iframe></p>
<p><iframe src="https://tides.example/embed/today" width="560" height="315" title="A page of another site"></iframe></p>
<h3 id="formulas">Formulas and tables</h3>
<p>Inside a line \\( v = \\sqrt{g \\, d} \\) and on its own: $$\\int_0^T A \\sin(\\omega t)\\,dt$$</p>
<table class="generaltable"><caption>Water temperature</caption><thead><tr><th>Month</th><th>Pier</th><th>Rock pool</th><th>Deep channel</th><th>Remarks of the harbour master</th></tr></thead>
<tbody><tr><td>January</td><td>7.1 °C</td><td>4.0 °C</td><td>8.2 °C</td><td>Ice on the pools for two days</td></tr><tr><td>July</td><td>16.4 °C</td><td>22.8 °C</td><td>13.9 °C</td><td>First jellyfish</td></tr></tbody></table>
<pre><code>for (const pool of pools) {
  console.log(pool.name, pool.temperature);
}</code></pre>
<blockquote>The sea, once it casts its spell, holds one in its net of wonder forever.</blockquote>
<p><span lang="en" class="multilang">Good night</span><span lang="de" class="multilang">Gute Nacht</span><span lang="es" class="multilang">Buenas noches</span></p>
<p><span data-toggle="tooltip" data-html="true" title="The water rises &lt;b&gt;least&lt;/b&gt; then.">Neap tides</span> come twice a month.</p>
<p dir="rtl" lang="ar">البحر هادئ هذا المساء.</p>
<p>Written as text: &lt;img src=x onerror="alert(1)"&gt; and &amp;lt;b&amp;gt;.</p>`;

/** What a careless site lets through. Whatever of it runs sets \`window.escaped\`. */
export const HOSTILE = `
<p>Nothing in this text may run.</p>
<img src="x" onerror="window.escaped = 'image'">
<svg onload="window.escaped = 'svg'"><script>window.escaped = 'svg script'</script></svg>
<script>window.escaped = 'script'</script>
<a href="javascript:window.escaped='link'">A link</a>
<a href=" java&#10;script:window.escaped='hidden link'">A hidden link</a>
<iframe srcdoc="<script>parent.escaped = 'frame'</script>"></iframe>
<iframe src="javascript:parent.escaped='frame address'"></iframe>
<form action="https://elsewhere.example/"><input name="password" type="password"><button formaction="javascript:window.escaped='button'">Send</button></form>
<math><mtext></form><form><mglyph><style></math><img src onerror="window.escaped = 'math'"></style></mglyph></form></mtext></math>
<div style="position: fixed; inset: 0; z-index: 99999; background: url(javascript:window.escaped='style')"></div>
<p>&lt;img src=x onerror="window.escaped = 'decoded twice'"&gt;</p>`;

/**
 * The same picture in each way CSS can write an address: double quotes, single quotes, none, and
 * relative to the stylesheet. 'missing.png' is deliberately not among RICH_FILES, and the data
 * address needs no file. This has to stand above RICH_FILES, which reads it while the module
 * loads.
 */
const STYLES = `body { background: url("{site}/pluginfile.php/{place}/small.png") }
.again { background: url('{site}/pluginfile.php/{place}/small.png') no-repeat }
.relative { background: url(small.png) }
.missing { background: url({site}/pluginfile.php/{place}/missing.png) }
.inline { background: url(data:image/gif;base64,R0lGODlhAQABAAAAACw=) }
`;

/**
 * Read once at import, so a missing film makes the import itself fail. The path is resolved from
 * this module and not from the working directory, so the program can be started from anywhere.
 */
const film = bytes(readFileSync(new URL('../media/tide.webm', import.meta.url)));

/**
 * The names must match the addresses in ALL_SORTS and STYLES to the letter, and the two picture
 * sizes repeat the width and height given there, 1600 by 500 and 120 by 90. The film's `content`
 * hands out the same value on every call, so it must not be changed by a reader. `named` is added
 * after the spread, so it holds whatever textFile returns.
 */
export const RICH_FILES: readonly SchoolFile[] = [
  picture('wide.png', 41, '/', 1600, 500),
  picture('small.png', 42, '/', 120, 90),
  song('Waves.wav'),
  { path: '/', name: 'tide.webm', type: 'video/webm', content: () => film },
  textFile('tide.vtt', 'WEBVTT\n\n00:00.000 --> 00:04.000\nThe water rises.\n', '/', 'text/vtt'),
  textFile('Notes #1.txt', 'Remember the tide table.\n'),
  { ...textFile('styles.css', STYLES, '/', 'text/css'), named: true },
];
