import { Injectable } from '@angular/core';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** Whatever object a screen uses for a file; two are the same only when they are one object. */
export type CoreFileSessionEntry = object;

/**
 * The files that the user gathers in an editor, until they are saved: by site, component and area. They are gone when
 * the app ends.
 */
@Injectable({ providedIn: 'root' })
export class CoreFileSessionProvider {
  protected readonly files = new Map<string, Map<string, Map<string, CoreFileSessionEntry[]>>>();

  addFile(component: string, id: string | number, file: CoreFileSessionEntry, siteId?: string): void {
    this.initFileArea(component, id, this.siteOrCurrent(siteId));
    this.getFiles(component, id, siteId).push(file);
  }

  /** The list itself: later changes show in it, until `setFiles` or `clearFiles` put another in its place. */
  getFiles<File extends CoreFileSessionEntry = CoreFileSessionEntry>(
    component: string,
    id: string | number,
    siteId?: string,
  ): File[] {
    return (this.findFiles(component, id, siteId) ?? []) as File[];
  }

  setFiles(component: string, id: string | number, newFiles: CoreFileSessionEntry[], siteId?: string): void {
    const site = this.siteOrCurrent(siteId);
    this.initFileArea(component, id, site);
    this.files.get(site)?.get(component)?.set(String(id), newFiles);
  }

  clearFiles(component: string, id: string | number, siteId?: string): void {
    if (this.findFiles(component, id, siteId)) {
      this.setFiles(component, id, [], siteId);
    }
  }

  removeFile(component: string, id: string | number, file: CoreFileSessionEntry, siteId?: string): void {
    this.removeFileByIndex(component, id, this.getFiles(component, id, siteId).indexOf(file), siteId);
  }

  removeFileByIndex(component: string, id: string | number, index: number, siteId?: string): void {
    if (index >= 0) {
      this.getFiles(component, id, siteId).splice(index, 1);
    }
  }

  initFileArea(component: string, id: string | number, siteId: string): void {
    const components = this.files.get(siteId) ?? new Map<string, Map<string, CoreFileSessionEntry[]>>();
    const areas = components.get(component) ?? new Map<string, CoreFileSessionEntry[]>();
    this.files.set(siteId, components.set(component, areas));
    if (!areas.has(String(id))) {
      areas.set(String(id), []);
    }
  }

  protected findFiles(component: string, id: string | number, siteId?: string): CoreFileSessionEntry[] | undefined {
    return this.files.get(this.siteOrCurrent(siteId))?.get(component)?.get(String(id));
  }

  protected siteOrCurrent(siteId?: string): string {
    return siteId || CoreSites.instance.getCurrentSiteId();
  }
}

export class CoreFileSession extends makeSingleton(CoreFileSessionProvider) {}
