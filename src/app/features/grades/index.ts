export { CoreGrades, CoreGradesProvider } from './services/grades';
export { CoreGradesHelper, CoreGradesHelperProvider } from './services/grades-helper';
export type { CoreGradesActivityItem, CoreGradesActivitySettings } from './services/grades-records';
