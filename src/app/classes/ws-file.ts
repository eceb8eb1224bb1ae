/** A file as the web services of a site describe it. */
export interface CoreWSFileRecord {
  filename?: string;
  /** The folder inside the file's area, with a slash at both ends. */
  filepath?: string;
  /** In bytes. */
  filesize?: number;
  fileurl?: string;
  /** In seconds. */
  timemodified?: number;
  mimetype?: string;
  /** Whether it lies in a repository outside the site. */
  isexternalfile?: boolean | number;
  repositorytype?: string;
}
