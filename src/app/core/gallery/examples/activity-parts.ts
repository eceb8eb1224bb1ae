/*
 * Shows the module description and the navigation bar in several states, all with fixed inputs and
 * no logic.
 */
import { Component } from '@angular/core';
import { CoreCourseModuleDescriptionComponent } from '@/components/module-description/module-description';
import { CoreNavigationBarComponent } from '@/components/navigation-bar/navigation-bar';
import { GalleryState } from '../state';

/**
 * The four bars differ in the inputs that they leave out: the first has no previous, the last
 * neither previous nor next. Without brackets a value is passed as text, so next="2" hands over a
 * string and not a number.
 */
@Component({
  selector: 'app-gallery-activity-parts',
  imports: [CoreCourseModuleDescriptionComponent, CoreNavigationBarComponent, GalleryState],
  template: `
    <app-gallery-state name="Description: short, with a note">
      <core-course-module-description
        description="<p>Write down what you see in the pool.</p>"
        note="Until the end of May"
      />
    </app-gallery-state>
    <app-gallery-state name="Description: long">
      <core-course-module-description [description]="long" />
    </app-gallery-state>
    <app-gallery-state name="Navigation bar: first, middle, last, only information">
      <core-navigation-bar next="2" />
      <core-navigation-bar previous="1" next="3" info="<p>About this book</p>" title="Description" />
      <core-navigation-bar
        previous="2"
        previousTitle="Life between the tides, and what becomes of it"
        next="4"
        nextTitle="Salt"
      />
      <core-navigation-bar info="<p>About this book</p>" title="Description" />
    </app-gallery-state>
  `,
})
export class ActivityPartsExample {
  /**
   * One paragraph eight times over. The template binds it in brackets; without them the
   * description would be the word "long" itself.
   */
  protected readonly long = '<p>Look at the pool for ten minutes before you write anything down.</p>'.repeat(8);
}
