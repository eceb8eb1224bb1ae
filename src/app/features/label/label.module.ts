import { NgModule, inject } from '@angular/core';
import { CoreCourseModuleDelegate, CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';

/** Words and pictures between the activities of a course: they are all in the row, which opens nothing. */
const labelRow: CoreCourseModuleHandler = {
  name: 'AddonModLabel',
  modName: 'label',
  isEnabled: () => true,
  getData: ({ name, description }) => ({ title: description || name, icon: undefined }),
};

@NgModule({})
export class AddonModLabelModule {
  constructor() {
    inject(CoreCourseModuleDelegate).registerHandler(labelRow);
  }
}
