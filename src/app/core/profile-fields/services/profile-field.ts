/** A field that a site adds to the profiles of its users, as the site describes it. */
export interface CoreUserProfileField {
  id?: number;
  shortname?: string;
  name?: string;
  /** What kind of value it holds: the settings of sign-up call it so, */
  datatype?: string;
  /** the profile of a user so. */
  type?: string;
  value?: string | number;
  required?: boolean | number | string;
  /** Whether it is asked for when an account is made. */
  signup?: boolean | number;
  categoryid?: number;
  categoryname?: string;
  defaultdata?: string;
  /** The name of its control in a form. */
  modelName?: string;
  /** Choices of a menu. */
  options?: string[];
  inputType?: string;
  maxlength?: number;
  /** First and last day of a date. */
  min?: string;
  max?: string;
  /** How a date is shown; one with hours asks for the time too. */
  format?: string;
}

/** The value of a field as sites take it. */
export interface CoreUserProfileFieldData {
  type: string;
  name: string;
  value: string;
}

/** The site's name for the kind of the field. */
export function typeOfField(field: CoreUserProfileField): string {
  return field.datatype ?? field.type ?? '';
}

export function modelNameOf(field: CoreUserProfileField): string {
  return field.modelName ?? `profile_field_${field.shortname}`;
}
