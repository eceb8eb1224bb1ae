/** What attackers write into texts. Whatever of it runs calls `hacked()`. */
export const HOSTILE_HTML: readonly [name: string, html: string][] = [
  ['a script', '<script>hacked()</script>'],
  ['an image that fails', '<img src="x:" onerror="hacked()">'],
  ['an SVG that loads', '<svg onload="hacked()"><g onload="hacked()"></g></svg>'],
  ['a script in an SVG', '<svg><script>hacked()</script></svg>'],
  ['markup that changes its meaning', '<math><mtext><table><mglyph><style><img src=x: onerror="hacked()">'],
  ['a comment in a title', '<svg></p><style><a id="</style><img src=x: onerror=hacked()>">'],
  ['an attribute after a slash', '<img/src="x:"/onerror=hacked()>'],
  ['an inner document', '<iframe srcdoc="<script>parent.hacked()</script>"></iframe>'],
  ['a script address in a frame', '<iframe src="javascript:parent.hacked()"></iframe>'],
  ['a data page in a frame', '<iframe src="data:text/html,<script>parent.hacked()</script>"></iframe>'],
  ['a script address in an object', '<object data="javascript:hacked()"></object><embed src="javascript:hacked()">'],
  ['a focus that runs', '<input autofocus onfocus="hacked()">'],
  ['a details element that opens', '<details open ontoggle="hacked()"><summary>x</summary></details>'],
  ['a moving style', '<style>@keyframes x{}</style><b style="animation-name:x" onanimationstart="hacked()">x</b>'],
];
