import { CoreDomUtils } from '@/singletons/companions';

/** Asks whether stored data may go, deletes it, and tells when that fails. */
export async function deleteAfterQuestion(deleteData: () => Promise<void>): Promise<void> {
  const dom = CoreDomUtils.instance;
  try {
    await dom.showDeleteConfirm('core.course.confirmdeletestoreddata');
    const loading = await dom.showModalLoading();
    await deleteData().finally(() => loading.dismiss());
  } catch (error) {
    void dom.showErrorModalDefault(error, 'core.errordeletefile', true);
  }
}
