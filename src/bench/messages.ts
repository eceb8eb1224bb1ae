/*
 * Measures the conversation page against a demo site: the frames it needs to open, to scroll to
 * its beginning and to type in, and how often it asks the server for news. Each benchmark signs in
 * first, because that starts the lookup of the conversation that `open` then waits for. What is on
 * the screen is read from the whole document, so a page has to be taken away with `clear` before
 * the next one is shown.
 */
import { Component, input } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonMessagesDiscussionPage } from '@/features/messages/pages/discussion/discussion';
import { AddonMessages, AddonMessagesProvider } from '@/features/messages/services/messages';
import type { AddonMessagesMessage } from '@/features/messages/services/messages-records';
import { wait } from '@/services/utils/utils/promises';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { Benchmark, median } from './benchmark';
import { clear, countFrames, countLongFrames, nextFrame, show } from './screen';

/** With whom the archivist has talked for years. */
const OTHER = 2;
/**
 * `scrollToBeginning` ends at exactly this many texts, so the conversation must have that number,
 * or the loop goes on for ever.
 */
const MESSAGES = 1000;

/** The texts of the newest page, and nothing else. */
@Component({
  selector: 'app-bench-messages',
  imports: [CoreFormatTextDirective],
  template: `
    @for (message of messages(); track message.id) {
      <core-format-text contextLevel="system" [text]="message.text" [contextInstanceId]="0" />
    }
  `,
})
class Texts {
  readonly messages = input.required<readonly AddonMessagesMessage[]>();
}

const texts = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.addon-message-text')];
const isDrawn = (text: HTMLElement): boolean => !text.classList.contains('opacity-hide');

/** Drawn as far up as the reader sees, with the newest message at the end of the screen. */
function isScreenFull(): boolean {
  const all = texts();
  const header = document.querySelector('ion-header')?.getBoundingClientRect();
  const form = document.querySelector('core-send-message-form')?.getBoundingClientRect();
  // `every` is true for an empty list, so a page without texts has to be ruled out by itself;
  // `all[0]` below relies on that too.
  if (!header || !form || !all.length || !all.every(isDrawn)) {
    return false;
  }
  return all[0].getBoundingClientRect().top < header.bottom && all.at(-1)!.getBoundingClientRect().bottom <= form.top;
}

let conversationId: Promise<number | undefined>;

async function signIn(url: string): Promise<void> {
  const { token, privateToken } = await CoreSites.instance.getUserToken(url, 'archivist', 'school');
  await CoreSites.instance.newSite(url, token, privateToken);
  conversationId = AddonMessages.instance.getConversationWith(OTHER).then((conversation) => conversation?.id);
}

/** As the list does it. */
async function open(): Promise<AddonMessagesDiscussionPage> {
  return show(AddonMessagesDiscussionPage, { conversationId: await conversationId, userId: OTHER }, isScreenFull);
}

/** Scrolls up as fast as a thumb does, until the first message of all is there. */
async function scrollToBeginning(): Promise<number> {
  const content = document.querySelector<HTMLIonContentElement>('page-addon-messages-discussion ion-content')!;
  const scroller = await content.getScrollElement();
  return countLongFrames(() => {
    scroller.scrollTop -= 100;
    // The browser holds the position at 0, and being there isn't enough: older messages may still
    // be on their way, so the number of texts has to be right as well.
    return texts().length === MESSAGES && !scroller.scrollTop;
  });
}

/** The questions that a conversation has asked in this time. The numbers in the main menu have their own. */
async function countQuestions(site: string, time: number): Promise<number> {
  const control = { method: 'POST', body: JSON.stringify({ clearRequests: true }) };
  await fetch(`${site}/__control`, control);
  await wait(time);
  const { requests }: { requests: { functions: { name: string }[] }[] } = await (
    await fetch(`${site}/__control`)
  ).json();
  // One request can carry several functions, so functions are counted and not requests: a request
  // with two that match counts as 2.
  return requests
    .flatMap(({ functions }) => functions)
    .filter(({ name }) => /^core_message_get_conversation/.test(name)).length;
}

export const benchmarks: Benchmark[] = [
  {
    // In frames: nobody sees how much of one was needed.
    name: `frames until a conversation of ${MESSAGES} messages from the device fills the screen, beyond those of showing only the texts of its newest page`,
    atMost: 0,
    measure: async ({ site }) => {
      await signIn(site);
      // What is read once is on the device.
      await open();
      clear();
      const { messages } = await AddonMessages.instance.getConversationMessages((await conversationId) ?? 0);
      CoreApp.instance.setForceOffline(true);
      const showTexts = (): Promise<unknown> =>
        show(
          Texts,
          { messages },
          () => document.querySelectorAll('app-bench-messages > :not(.opacity-hide)').length === messages.length,
        );
      const counts: number[][] = [[], []];
      // Three rounds, -3 to -1, run without being counted, so that what is slow just at first
      // stays out; the 20 after them count.
      for (let round = -3; round < 20; round++) {
        for (const [index, work] of [open, showTexts].entries()) {
          const frames = await countFrames(work);
          clear();
          if (round >= 0) {
            counts[index].push(frames);
          }
        }
      }
      CoreApp.instance.setForceOffline(false);
      // With medians of 5 and 4 frames this gives 1, which is already more than the limit.
      return median(counts[0]) - median(counts[1]);
    },
  },
  {
    name: `long frames while the older of ${MESSAGES} messages arrive, beyond those of scrolling through them again`,
    atMost: 2,
    measure: async ({ site }) => {
      await signIn(site);
      const counts: number[] = [];
      while (counts.length < 3) {
        await open();
        const long = await scrollToBeginning();
        const content = document.querySelector<HTMLIonContentElement>('page-addon-messages-discussion ion-content')!;
        await content.scrollToBottom();
        // All is drawn now: what is long the second time is so for other reasons.
        counts.push(Math.max(0, long - (await scrollToBeginning())));
        clear();
      }
      // 5 long frames on the first way up and 2 on the second count as 3. The best of the three
      // rounds stands, so 3, 0 and 1 give 0.
      return Math.min(...counts);
    },
  },
  {
    name: `long frames while somebody types below ${MESSAGES} messages`,
    atMost: 0,
    measure: async ({ site }) => {
      await signIn(site);
      await open();
      await scrollToBeginning();
      const field = document.querySelector<HTMLTextAreaElement>('core-send-message-form textarea')!;
      const counts: number[] = [];
      while (counts.length < 3) {
        // The end is known by the length, so a field left full would end the next round after one
        // letter.
        field.value = '';
        await nextFrame();
        counts.push(
          await countLongFrames(() => {
            // An empty field gets a line break first, and another follows at each multiple of 20.
            // The round ends at 121 characters, one for each frame.
            field.value += field.value.length % 20 ? 'a' : '\n';
            field.dispatchEvent(new Event('input'));
            return field.value.length > 120;
          }),
        );
      }
      clear();
      return Math.min(...counts);
    },
  },
  {
    name: 'questions that a quiet conversation asks for each poll, and ten times those that it asks while nobody sees it',
    atMost: 1,
    measure: async ({ site }) => {
      await signIn(site);
      const page = await open();
      // `show` does without the router, which would otherwise call this hook and the one for
      // leaving.
      page.ionViewDidEnter();
      // What entering the page asks at once falls into this interval and stays out of the count.
      await wait(AddonMessagesProvider.POLL_INTERVAL);
      const seen = await countQuestions(site, 3 * AddonMessagesProvider.POLL_INTERVAL);
      page.ionViewWillLeave();
      const unseen = await countQuestions(site, 2 * AddonMessagesProvider.POLL_INTERVAL);
      clear();
      // Three questions in three intervals make 1, which is the limit; a single one after the page
      // was left adds 10.
      return seen / 3 + 10 * unseen;
    },
  },
];
