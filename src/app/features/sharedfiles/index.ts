export { CoreSharedFilesListPage } from './pages/list/list';
export { CoreSharedFiles, CoreSharedFilesProvider } from './services/shared-files';
export { CoreSharedFilesHelper, CoreSharedFilesHelperProvider } from './services/shared-files-helper';
