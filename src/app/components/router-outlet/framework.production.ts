// The same from the files that hold them: '@ionic/angular/common' also names the form fields, and so would bring them,
// 11 kB, into the first download. While developing, packages are bundled apart, and these files would exist twice.
export { IonBackButton } from '@ionic/angular/dist/common/directives/navigation/back-button';
export {
  IonRouterOutlet,
  provideComponentInputBinding,
} from '@ionic/angular/dist/common/directives/navigation/router-outlet';
export { AngularDelegate } from '@ionic/angular/dist/common/providers/angular-delegate';
export { ConfigToken } from '@ionic/angular/dist/common/providers/config';
