import { parseJSON } from '@/services/utils/text/json';

/** How a file is read. */
export const FileFormat = { TEXT: 0, DATAURL: 1, BINARYSTRING: 2, ARRAYBUFFER: 3, JSON: 4 } as const;

/** Some devices never start to read a file that the user has just picked. */
const START_TIME_LIMIT = 3000;

/** Reads data that the platform hands over, such as a file that the user picked. */
export function readFileData(fileData: Blob, format: number): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();

    const watchdog = setTimeout(() => reject('Upload cannot start.'), START_TIME_LIMIT);
    reader.onloadstart = () => clearTimeout(watchdog);

    reader.onloadend = () => {
      if (reader.result === null) {
        reject(reader.error ?? { code: null, message: 'READER_ONLOADEND_ERR' });
      } else if (format === FileFormat.JSON) {
        const parsed = parseJSON<unknown>(reader.result as string, null);
        if (parsed === null) {
          reject('Error parsing JSON file.');
        } else {
          resolve(parsed);
        }
      } else {
        resolve(reader.result);
      }
    };

    switch (format) {
      case FileFormat.DATAURL:
        return reader.readAsDataURL(fileData);
      case FileFormat.BINARYSTRING:
        return reader.readAsBinaryString(fileData);
      case FileFormat.ARRAYBUFFER:
        return reader.readAsArrayBuffer(fileData);
      default:
        return reader.readAsText(fileData);
    }
  });
}
