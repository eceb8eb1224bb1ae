const FRAMEWORK_ICONS = 'assets/icons/svg/';
const FONT_AWESOME = 'assets/fonts/font-awesome/';
const LIBRARIES: Readonly<Record<string, string>> = { fa: 'solid', fas: 'solid', far: 'regular', fab: 'brands' };

/** Names of older icon sets that screens and plugins of sites still use. */
const ALIASES: Readonly<Record<string, string>> = {
  'arrow-dropdown': 'caret-down',
  'arrow-dropleft': 'caret-back',
  'arrow-dropright': 'caret-forward',
  'arrow-dropup': 'caret-up',
  'arrow-round-down': 'arrow-down',
  'arrow-round-up': 'arrow-up',
  chatboxes: 'chatbubbles',
  'fa-calendar-times-o': 'far-calendar-times',
  'fa-circle-o': 'far-circle',
  'fa-close': 'fa-times',
  'fa-header': 'fa-heading',
  'fa-newspaper-o': 'far-newspaper',
  'fa-remove': 'fa-times',
  'fa-sign-in': 'fa-sign-in-alt',
  'fa-sign-out': 'fa-sign-out-alt',
  more: 'ellipsis-vertical',
  paper: 'newspaper',
  photos: 'images',
  'qr-scanner': 'qr-code',
  stats: 'stats-chart',
  swap: 'swap-horizontal',
  undo: 'arrow-undo',
};

/** The file of an icon of the libraries "fa-", "fas-", "far-" and "fab-"; nothing for any other name. */
export function libraryIcon(name: string): string | undefined {
  const current = ALIASES[name] ?? name;
  const dash = current.indexOf('-');
  const library = LIBRARIES[current.slice(0, dash)];
  return dash > 0 && library ? `${FONT_AWESOME}${library}/${current.slice(dash + 1)}.svg` : undefined;
}

/**
 * Lets every icon element find its picture by name. The framework knows only the icons that were registered one by one;
 * here any name works, also one that comes from a site.
 */
export function resolveIconsByName(): void {
  const holder = window as { Ionicons?: { map?: Map<string, string> } };
  const map = ((holder.Ionicons ??= {}).map ??= new Map<string, string>());
  map.get = (name) =>
    Map.prototype.get.call(map, name) ??
    libraryIcon(name) ??
    `${FRAMEWORK_ICONS}${(ALIASES[name] ?? name).replace(/^(ios|md)-/, '')}.svg`;
}
