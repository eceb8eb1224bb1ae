/*
 * Gathers standalone components in one module, so that a screen can import them all at once
 * instead of one by one.
 */
import { NgModule } from '@angular/core';
import { CoreDownloadRefreshComponent } from './download-refresh/download-refresh';
import { CoreEmptyBoxComponent } from './empty-box/empty-box';
import { CoreFileComponent } from './file/file';
import { CoreIconComponent } from './icon/icon';
import { CoreIframeComponent } from './iframe/iframe';
import { CoreInputErrorsComponent } from './input-errors/input-errors';
import { CoreLoadingComponent } from './loading/loading';
import { CoreMarkRequiredComponent } from './mark-required/mark-required';
import { CoreRecaptchaComponent } from './recaptcha/recaptcha';
import { CoreRecaptchaModalComponent } from './recaptcha/recaptcha-modal';
import { CoreShowPasswordComponent } from './show-password/show-password';

/**
 * Serves as both imports and exports, since Angular lets a module export only what it imports or
 * declares itself. A component added here therefore reaches the templates of all who import the
 * module; one that isn't listed has to be imported directly.
 */
const components = [
  CoreDownloadRefreshComponent,
  CoreFileComponent,
  CoreIconComponent,
  CoreIframeComponent,
  CoreInputErrorsComponent,
  CoreLoadingComponent,
  CoreMarkRequiredComponent,
  CoreRecaptchaComponent,
  CoreRecaptchaModalComponent,
  CoreShowPasswordComponent,
  CoreEmptyBoxComponent,
];

/** The basic components, for screens that use many of them. */
@NgModule({ imports: components, exports: components })
export class CoreComponentsModule {}
