import { NgModule, inject } from '@angular/core';
import { CoreBlockDelegate } from '@/core/block/services/block-delegate';
import { blocks } from './handlers';

/** The blocks of the dashboard, of site home and of courses. */
@NgModule({})
export class AddonBlocksModule {
  constructor() {
    const registry = inject(CoreBlockDelegate);
    blocks.forEach((handler) => registry.registerHandler(handler));
  }
}
