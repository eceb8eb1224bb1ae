/** Which component or directive belongs to an element. */
export class CoreElementInstances {
  static readonly ID_ATTRIBUTE = 'core-instance-id';

  private readonly instances = new Map<string, object>();
  /**
   * Only grows, so an attribute left behind by a removal cannot lead to a later instance.
   */
  private lastId = 0;

  /**
   * Storing a second instance for an element overwrites its attribute; the first can then be
   * removed only by the id returned for it.
   */
  store(element: Element, instance: object): string {
    const id = String(this.lastId++);
    element.setAttribute(CoreElementInstances.ID_ATTRIBUTE, id);
    this.instances.set(id, instance);
    return id;
  }

  get(element: Element): object | undefined {
    return this.instances.get(element.getAttribute(CoreElementInstances.ID_ATTRIBUTE) ?? '');
  }

  remove(element: Element): void {
    this.removeById(element.getAttribute(CoreElementInstances.ID_ATTRIBUTE) ?? '');
  }

  /**
   * Until this runs, the map keeps the instance alive, even if its element has left the page.
   */
  removeById(id: string): void {
    this.instances.delete(id);
  }
}
