import { CoreConstants } from '@/singletons/constants';
import { StatusBar } from '@/singletons/platform';
import { isAndroid, isIOS } from './environment';

/** Gives the system's bar the colours of this build. */
export function setStatusBarColor(): void {
  const colors = configuredColors();
  if (colors) {
    apply(colors.background, colors.lightText);
  } else {
    styleText(isAndroid());
  }
}

/** Gives the system's bar the colours that go with a site's own theme. */
export function resetStatusBarColor(): void {
  const background: unknown = CoreConstants.CONFIG.statusbarbgremotetheme;
  // A bar that was never coloured stays as the system made it.
  if (typeof background === 'string' && configuredColors()) {
    apply(background, CoreConstants.CONFIG.statusbarlighttextremotetheme);
  }
}

function configuredColors(): { background: string; lightText: boolean } | undefined {
  const config = CoreConstants.CONFIG;
  const choices: [boolean, unknown, boolean][] = [
    [isIOS(), config.statusbarbgios, config.statusbarlighttextios],
    [isAndroid(), config.statusbarbgandroid, config.statusbarlighttextandroid],
    [true, config.statusbarbg, config.statusbarlighttext],
  ];
  for (const [applies, background, lightText] of choices) {
    if (applies && typeof background === 'string') {
      return { background, lightText };
    }
  }
  return undefined;
}

function apply(background: string, lightText: boolean): void {
  if (isIOS()) {
    StatusBar.instance.overlaysWebView(false);
  }
  StatusBar.instance.backgroundColorByHexString(background);
  styleText(lightText);
}

function styleText(light: boolean): void {
  if (light) {
    StatusBar.instance.styleLightContent();
  } else {
    StatusBar.instance.styleDefault();
  }
}
