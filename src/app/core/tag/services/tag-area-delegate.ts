import { Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';

/** Shows what has a tag in one area of the site: courses, people, the posts of forums. */
export interface CoreTagAreaHandler extends CoreDelegateHandler {
  /** The component and the kind of item, as the site names them: "mod_forum/forum_posts". */
  type: string;
  /** The items that a page of the area lists, read from its HTML. */
  parseContent(content: string): unknown[] | Promise<unknown[]>;
  /** Takes them as its one input, `items`. */
  getComponent(): Promise<Type<unknown>>;
}

/** Those who show what has a tag. */
@Injectable({ providedIn: 'root' })
export class CoreTagAreaDelegate extends CoreDelegate<CoreTagAreaHandler> {
  protected override readonly handlerNameProperty: string = 'type';

  constructor() {
    super('CoreTagAreaDelegate', true);
  }

  /** Nothing where no enabled handler knows the area. */
  async parseContent(component: string, itemType: string, content: string): Promise<unknown[] | undefined> {
    await this.handlersInitPromise;
    return this.getHandler(`${component}/${itemType}`, true)?.parseContent(content);
  }

  async getComponent(component: string, itemType: string): Promise<Type<unknown> | undefined> {
    await this.handlersInitPromise;
    return this.getHandler(`${component}/${itemType}`, true)?.getComponent();
  }
}

/** The handler of an area whose items are rows with a picture, a heading and some lines: most areas are so. */
export function feedTagArea(component: string, itemType: string): CoreTagAreaHandler {
  const type = `${component}/${itemType}`;
  return {
    name: type,
    type,
    isEnabled: () => true,
    parseContent: async (content) => (await import('./feed')).parseFeed(content),
    getComponent: async () => (await import('../components/feed/feed')).CoreTagFeedComponent,
  };
}
