import { Component, input } from '@angular/core';
import { CoreTag, CoreTagItem } from '../../services/tag';

/** The tags of a post, an entry or a page. A tap shows what else has one. */
@Component({
  selector: 'core-tag-list',
  template: `
    @for (tag of tags(); track tag.id) {
      <button type="button" class="core-tag-list-tag" (click)="openTag(tag, $event)">
        <span>{{ tag.rawname }}</span>
      </button>
    }
  `,
  styleUrl: 'list.css',
})
export class CoreTagListComponent {
  readonly tags = input<readonly CoreTagItem[]>();

  protected openTag(tag: CoreTagItem, event: Event): void {
    // The row around it may open something else.
    event.preventDefault();
    event.stopPropagation();
    void CoreTag.instance.openTag(tag);
  }
}
