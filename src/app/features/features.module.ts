// The list of features. Without its line here, a feature is gone.
export { AddonModAssignModule } from './assign/assign.module';
export { AddonBlocksModule } from './blocks/blocks.module';
export { AddonCourseCompletionModule } from './coursecompletion/coursecompletion.module';
export { AddonModForumModule } from './forum/forum.module';
export { AddonModPageModule } from './page/page.module';
export { AddonPushNotificationsModule } from './pushnotifications/pushnotifications.module';
export { AddonStorageManagerModule } from './storagemanager/storagemanager.module';
export { CoreGradesModule } from './grades/grades.module';
export { CoreQuestionModule } from './question/question.module';
export { CoreUserModule } from './user/user.module';
export { CoreCommentsModule } from './comments/comments.module';
export { AddonFilesModule } from './files/files.module';
export { CoreRatingModule } from './rating/rating.module';
export { CoreSharedFilesModule } from './sharedfiles/sharedfiles.module';
export { CoreTagModule } from './tag/tag.module';
