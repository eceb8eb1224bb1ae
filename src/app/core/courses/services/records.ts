/** A course, as the site tells it. */
export interface CoreCourseRecord {
  id: number;
  /** HTML, as are the other names. */
  fullname: string;
  shortname?: string;
  displayname?: string;
}

/** An activity or a resource of a course. */
export interface CoreCourseModuleRecord {
  id: number;
  /** The number of the activity itself. */
  instance?: number;
  /** The type: "forum", "quiz" ... */
  modname: string;
  name: string;
  modicon?: string;
  visible?: number;
  uservisible?: boolean;
}

export interface CoreCourseSectionRecord {
  id: number;
  name: string;
  modules: CoreCourseModuleRecord[];
}
