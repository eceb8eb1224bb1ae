/*
 * Receives the ids that narrow the blog, converts each with numberParam and hands them to the list
 * component, which does all the loading. The only thing decided here is the title.
 */
import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { numberParam } from '@/singletons/params';
import { AddonBlogEntriesComponent } from '../../components/entries/entries';

/** The blog entries of a site, or those of somebody, of a course, an activity, a group or a tag. */
@Component({
  selector: 'page-addon-blog-entries',
  imports: [AddonBlogEntriesComponent, CorePageHeaderComponent, TranslatePipe],
  template: `
    <ion-header [pageTitle]="(isNarrowed() ? 'addon.blog.blogentries' : 'addon.blog.siteblogheading') | translate" />
    <addon-blog-entries
      [userId]="userId()"
      [courseId]="courseId()"
      [cmId]="cmId()"
      [entryId]="entryId()"
      [groupId]="groupId()"
      [tagId]="tagId()"
    />
  `,
})
export class AddonBlogEntriesPage {
  /**
   * The names of these inputs have to match the keys that the handlers push with the page; an id
   * that isn't given stays undefined.
   */
  readonly userId = input(undefined, { transform: numberParam });
  readonly courseId = input(undefined, { transform: numberParam });
  readonly cmId = input(undefined, { transform: numberParam });
  readonly entryId = input(undefined, { transform: numberParam });
  readonly groupId = input(undefined, { transform: numberParam });
  readonly tagId = input(undefined, { transform: numberParam });

  /**
   * One id is enough. A 0 counts as none, just as in the filters sent to the site, so title and
   * list agree: tagId 4 gives the general title, no id the one for the whole site.
   */
  protected readonly isNarrowed = computed(
    () => !!(this.userId() || this.courseId() || this.cmId() || this.entryId() || this.groupId() || this.tagId()),
  );
}
