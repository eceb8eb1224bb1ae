import { CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';

export const COLOR_SCHEMES = ['auto', 'light', 'dark'] as const;
export type CoreColorScheme = (typeof COLOR_SCHEMES)[number];

const deviceIsDark = matchMedia('(prefers-color-scheme: dark)');
let current: CoreColorScheme = 'auto';

deviceIsDark.addEventListener('change', () => applyColorScheme(current));

/** Gives the whole client its colours at once. Storing the choice is up to the caller. */
export function applyColorScheme(scheme: CoreColorScheme): void {
  current = scheme;
  const { classList } = document.body;
  COLOR_SCHEMES.forEach((name) => classList.toggle(`scheme-${name}`, name === scheme));
  classList.toggle('dark', scheme === 'dark' || (scheme === 'auto' && deviceIsDark.matches));
}

/** The text sizes of the configuration begin with the normal one; the others are measured by it. */
export function relativeTextSize(size: number): number {
  return size / CoreConstants.CONFIG.font_sizes[0];
}

/** Gives all texts of the client this size at once. */
export function applyTextSize(size: number): void {
  // Every size in the styles is a multiple of this one.
  document.documentElement.style.fontSize =
    size === CoreConstants.CONFIG.font_sizes[0] ? '' : `${relativeTextSize(size) * 100}%`;
}

export async function storedColorScheme(): Promise<CoreColorScheme> {
  const scheme =
    CoreConstants.CONFIG.forceColorScheme ||
    (await CoreConfig.instance.get<string>(CoreConstants.SETTINGS_COLOR_SCHEME, 'auto'));
  return COLOR_SCHEMES.find((name) => name === scheme) ?? 'auto';
}

export async function storedTextSize(): Promise<number> {
  const sizes = CoreConstants.CONFIG.font_sizes;
  const stored = await CoreConfig.instance.get<number>(CoreConstants.SETTINGS_FONT_SIZE, sizes[0]);
  // Another version may have offered other sizes.
  return sizes.includes(Number(stored)) ? Number(stored) : sizes[0];
}

/** Brings back what the user chose. */
export async function restoreAppearance(): Promise<void> {
  const [scheme, size] = await Promise.all([storedColorScheme(), storedTextSize()]);
  applyColorScheme(scheme);
  applyTextSize(size);
}
