/*
 * Checks the two calculations behind the menu: where the tabs stand and how many fit for a given
 * window, and which label each of the administrator's items gets for a language. The window is
 * faked through the platform's width and height; the items are parsed from plain strings.
 */
import { Platform } from '@/singletons/platform';
import { CoreApp } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { parseCustomItems } from './custom-items';
import { CoreMainMenu } from './mainmenu';

describe('the tabs of the main menu', () => {
  setUpClient();

  // At 320 pixels four buttons of 72 fit, less More makes 3; at the side the height counts, so 768
  // gives 10 - 1 = 9. A width of 100 would leave 0 and is raised to 1, and a width of 0 gives the
  // fixed 4.
  it.each([
    [320, 568, 'bottom', 3],
    [360, 640, 'bottom', 4],
    [575, 1000, 'bottom', 4],
    [600, 500, 'bottom', 4],
    [768, 1024, 'side', 13],
    [1024, 768, 'side', 9],
    [100, 600, 'bottom', 1],
    [0, 0, 'bottom', 4],
  ])('in a window of %i x %i are at the %s, %i besides More', (width, height, placement, count) => {
    vi.spyOn(Platform.instance, 'width').mockReturnValue(width);
    vi.spyOn(Platform.instance, 'height').mockReturnValue(height);
    // The placement comes first, since asking for it updates what getNumItems() goes by.
    expect(CoreMainMenu.instance.getTabPlacement()).toBe(placement);
    expect(CoreMainMenu.instance.getNumItems()).toBe(count);
  });

  // With the keyboard 200 pixels of height are enough for the side, and 300 still hold four
  // buttons, More included.
  it('stay at the side while the keyboard takes height', () => {
    vi.spyOn(Platform.instance, 'width').mockReturnValue(600);
    vi.spyOn(Platform.instance, 'height').mockReturnValue(300);
    vi.spyOn(CoreApp.instance, 'isKeyboardVisible').mockReturnValue(true);
    expect(CoreMainMenu.instance.getTabPlacement()).toBe('side');
    expect(CoreMainMenu.instance.getNumItems()).toBe(3);
  });
});

describe("the administrator's items of the main menu", () => {
  it.each([
    ['takes default icons', 'Docs|/help|embedded\nShop|/shop|app|en|', 'en', ['Docs fa-expand', 'Shop fa-link']],
    ['speaks the language of the user', 'Home|/a|app|en\nInicio|/a|app|es\r\nStart|/a|app', 'es', ['Inicio fa-link']],
    ['has a word for all others', 'Home|/a|app|en\nInicio|/a|app|es\r\nStart|/a|app', 'fr', ['Start fa-link']],
    ['keeps labels that serve one language only to it', 'A|/x|app|fr_only\nB|/x|app|de', 'it', ['B fa-link']],
    ['shows them to that language', 'A|/x|app|fr_only\nB|/x|app|de', 'fr', ['A fa-link']],
    ['leaves out what nobody else may see', 'A|/x|app|fr_only', 'it', []],
    ['takes the later of two equal lines', 'A|/x|app|en\nB|/x|app|en|fa-star', 'en', ['B fa-star']],
    ['knows two ways to open one address', 'A|/x|app\nB|/x|browser', 'en', ['A fa-link', 'B fa-link']],
    ['skips lines that say too little', '|/x|app\nA||app\nA|/x\n\n', 'en', []],
    ['is empty without the setting', undefined, 'en', []],
  ])('%s', (_, setting, language, expected) => {
    // English is the fallback in each case, tried after the user's language and the label for
    // everybody. Failing that, the first label not bound to one language is taken, as "B" is for
    // "it".
    const items = parseCustomItems(setting, language, 'en');
    expect(items.map(({ label, icon }) => `${label} ${icon}`)).toEqual(expected);
  });
});
