/*
 * Puts two pages among the main menu's routes, one for the storage of all courses and one for that
 * of a single course, and loads the code of each only when its route is opened. Creating the
 * module also makes both pages known to the navigator by name.
 */
import { NgModule, inject } from '@angular/core';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';

/** Shows what courses take on the device, and frees it. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: 'storage',
        loadComponent: () =>
          import('./pages/courses-storage/courses-storage').then((m) => m.AddonStorageManagerCoursesStoragePage),
      },
      {
        path: 'storage/:courseId',
        loadComponent: () =>
          import('./pages/course-storage/course-storage').then((m) => m.AddonStorageManagerCourseStoragePage),
      },
    ]),
  ],
})
export class AddonStorageManagerModule {
  constructor() {
    // These paths have to match the routes above, the parameter included.
    inject(CoreNavigatorProvider).registerPages({
      AddonStorageManagerCoursesStoragePage: 'storage',
      AddonStorageManagerCourseStoragePage: 'storage/:courseId',
    });
  }
}
