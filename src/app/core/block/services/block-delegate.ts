import { Injectable } from '@angular/core';
import type { Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CorePageParams } from '@/services/navigator';
import { makeSingleton } from '@/singletons/singleton';

/** A small panel that a site places on the dashboard, on its home page or beside a course. */
export interface CoreCourseBlock {
  /** Its type: "timeline", "myoverview" ... */
  name: string;
  visible?: boolean;
  instanceid?: number;
  /** What the site itself draws in it; HTML. */
  contents?: { title?: string; content?: string; footer?: string };
  /** Settings of this one block. Their values are JSON. */
  configs?: { name: string; value: string }[];
}

/** Serves one type of block. */
export interface CoreBlockHandler extends CoreDelegateHandler {
  /** The type. */
  blockName: string;
  /**
   * @param contextLevel Where the block stands: "user" on the dashboard, else "course".
   * @param instanceId The user or the course.
   * @returns Nothing where the block isn't shown.
   */
  getDisplayData(
    block: CoreCourseBlock,
    contextLevel: string,
    instanceId: number,
  ): CoreBlockHandlerData | undefined | Promise<CoreBlockHandlerData | undefined>;
}

export interface CoreBlockHandlerData {
  /** The key of a text, or a text. */
  title: string;
  class: string;
  /** Its inputs, as far as it has them: title, block, contextLevel, instanceId, link, linkParams, downloadEnabled. */
  component: Type<unknown>;
  /** The name of the page that a tap on the block opens. */
  link?: string;
  linkParams?: CorePageParams;
  /** Further inputs of the component. */
  componentData?: Record<string, unknown>;
}

/** What a component of a block may offer. */
export interface CoreBlockContent {
  /** Reads everything again. */
  refresh?(): Promise<void>;
}

/** The types of blocks that the client can show. */
@Injectable({ providedIn: 'root' })
export class CoreBlockDelegate extends CoreDelegate<CoreBlockHandler> {
  protected override readonly featurePrefix = 'CoreBlockDelegate_';
  protected override readonly handlerNameProperty = 'blockName';

  constructor() {
    super('CoreBlockDelegate', true);
  }

  /** Nothing for a type that no enabled handler serves, unless the site has sent what is in the block. */
  async getBlockDisplayData(
    block: CoreCourseBlock,
    contextLevel: string,
    instanceId: number,
  ): Promise<CoreBlockHandlerData | undefined> {
    const handler = await this.findHandler(block.name);
    if (handler) {
      return handler.getDisplayData(block, contextLevel, instanceId);
    }
    const { title = '', content, footer } = block.contents ?? {};
    // One that is switched off stays so.
    if (this.hasHandler(block.name) || !(content || footer)) {
      return undefined;
    }
    const { CoreBlockPreRenderedComponent } = await import('../components/pre-rendered');
    return { title, class: `core-block-${block.name}`, component: CoreBlockPreRenderedComponent };
  }
}

export class CoreBlocks extends makeSingleton(CoreBlockDelegate) {}
