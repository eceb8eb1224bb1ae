/*
 * Lays out the contents of a course and loads the blocks beside them. An effect calls `load` for
 * the current course, `load` fills `blocks`, and the template shows a frame for each visible one.
 * `refresh` goes through the same `load` and also asks the frames on screen to read their own
 * data.
 */
import { Component, computed, effect, input, signal, viewChildren } from '@angular/core';
import { allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { readKnownFirst } from '@/services/sites/known-first';
import type { CoreCourseBlock } from '../services/block-delegate';
import { CoreBlockHelper } from '../services/block-helper';
import { CoreBlockComponent } from './block';

/** The contents of a course, with its blocks at their side; below them where there is no room. */
@Component({
  selector: 'core-block-course-blocks',
  imports: [CoreBlockComponent],
  template: `
    <div class="layout" [class.with-blocks]="showsBlocks()">
      <div class="core-course-blocks-content"><ng-content /></div>
      @if (showsBlocks()) {
        <aside class="core-course-blocks-side" [class.core-hide-blocks]="hideBottomBlocks()">
          @for (block of shownBlocks(); track block.instanceid ?? block.name) {
            <core-block [block]="block" contextLevel="course" [instanceId]="courseId()" [extraData]="extraData()" />
          }
        </aside>
      }
    </div>
  `,
  styleUrl: './course-blocks.css',
})
export class CoreBlockCourseBlocksComponent {
  readonly courseId = input.required<number>();
  readonly hideBlocks = input(false);
  /** While they stand below contents that still grow. */
  readonly hideBottomBlocks = input(false);
  readonly downloadEnabled = input(false);

  protected readonly blocks = signal<CoreCourseBlock[]>([]);
  /**
   * Blocks without a true `visible` are dropped, so the helper has to fill that in where the site
   * says nothing.
   */
  protected readonly shownBlocks = computed(() => this.blocks().filter(({ visible }) => visible));
  /**
   * If all blocks are hidden, the side column goes too and the contents get the plain layout.
   */
  protected readonly showsBlocks = computed(() => !this.hideBlocks() && this.shownBlocks().length > 0);
  protected readonly extraData = computed(() => ({ downloadEnabled: this.downloadEnabled() }));
  /**
   * Holds only the frames that are rendered now; it is empty while the blocks are hidden.
   */
  private readonly frames = viewChildren(CoreBlockComponent);

  constructor() {
    // Runs at the start and again whenever the course changes.
    effect(() => void this.load(this.courseId()));
  }

  /** Reads the blocks and what is in them again. Never fails. */
  async refresh(): Promise<void> {
    const courseId = this.courseId();
    // The frames are collected before the view can show newly read blocks. A block that appears
    // through this `load` isn't refreshed here, but its new frame fetches its display data by
    // itself.
    await ignoreErrors(allPromises([this.load(courseId), ...this.frames().map((frame) => frame.refresh())]));
  }

  /** The course is there without its blocks too. */
  private async load(courseId: number): Promise<void> {
    const show = (blocks: CoreCourseBlock[]): void => {
      // The answer may come after the input has moved on. If `load(5)` answers when `courseId` is
      // already 7, its blocks are dropped instead of appearing beside course 7.
      if (courseId === this.courseId()) {
        this.blocks.set(blocks);
      }
    };
    // A failed read leaves `blocks` as it was, so blocks already shown stay.
    await ignoreErrors(readKnownFirst((options) => CoreBlockHelper.instance.getCourseBlocks(courseId, options), show));
  }
}
