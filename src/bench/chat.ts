/*
 * Compares how long one more message takes in a chat of 1000 messages and in one of 10. `open`
 * builds both rooms on the same page, each with its own rows and its own counter of messages.
 * `add` formats a message, checks the application for changes and asks for the layout, all before
 * it returns, so that `compare` times this whole way.
 */
import { ApplicationRef, Component, createComponent, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreReadingPlaceDirective } from '@/directives/reading-place';
import { AddonModChatMessagesComponent } from '@/features/chat/components/messages/messages';
import { AddonModChatHelper } from '@/features/chat/services/chat-helper';
import type { AddonModChatRow } from '@/features/chat/services/chat-records';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, compare } from './benchmark';

/**
 * Both rooms grow while they are measured: 3 rounds to warm up and 60 that count bring them to
 * 1063 and 73 messages.
 */
const [LONG, SHORT] = [1000, 10];

class App extends makeSingleton(ApplicationRef) {}

/** The list of a room, as the room shows it. */
@Component({
  selector: 'app-bench-chat',
  imports: [AddonModChatMessagesComponent, CoreReadingPlaceDirective, IonContent],
  template: `
    <ion-content>
      <addon-mod-chat-messages
        coreReadingPlace
        [fromEnd]="true"
        [rows]="rows()"
        [currentUserId]="1"
        [cmId]="1"
        [courseId]="1"
      />
    </ion-content>
  `,
})
class ChatScreen {
  readonly rows = signal<readonly AddonModChatRow[]>([]);
}

export const benchmarks: Benchmark[] = [
  {
    name: `a new message in a chat of ${LONG}, from the answer of the site until it stands there, against one in a chat of ${SHORT}`,
    atMost: 1.5,
    measure: async () => {
      const [long, short] = [open(LONG), open(SHORT)];
      // Time for what the first drawing of both rooms has left to do.
      await new Promise((resolve) => setTimeout(resolve, 2000));
      const ratio = await compare(
        async () => long.add(),
        async () => short.add(),
        60,
        // What the last one left to do isn't this one's.
        () => new Promise((resolve) => setTimeout(resolve, 50)),
      );
      long.close();
      short.close();
      return ratio;
    },
  },
];

/** A room in which so much was said, with a way to say more. */
function open(count: number): { add(): void; close(): void } {
  const screen = createComponent(ChatScreen, { environmentInjector: App.instance.injector });
  const element: HTMLElement = screen.location.nativeElement;
  element.style.cssText = 'position: relative; display: block; height: 50vh';
  document.body.append(element);
  App.instance.attachView(screen.hostView);

  let last = 0;
  const say = () => {
    last++;
    // Three people speak in turns, with the ids 1, 2 and 0. The current user is 1, so every third
    // message is their own.
    return { id: last, userid: last % 3, message: `Line ${last}`, timestamp: last * 20, system: false, beep: '' };
  };
  const show = (messages: ReturnType<typeof say>[]): void => {
    const people = (id: number) => ({ id, fullname: `Person ${id}` });
    // The rows that are there go in along with the new messages, and the result takes their place.
    screen.instance.rows.update((rows) => AddonModChatHelper.instance.formatMessages(messages, 1, people, rows));
    // Draws now and not when Angular would get to it, which could be after the clock has stopped.
    App.instance.tick();
    // The browser has placed it.
    element.querySelector('.addon-message:last-child')?.getBoundingClientRect();
  };
  show(Array.from({ length: count }, say));
  return {
    add: () => show([say()]),
    close: () => {
      // The room is destroyed before its element goes, so nothing of it is checked for changes any
      // more.
      screen.destroy();
      element.remove();
    },
  };
}
