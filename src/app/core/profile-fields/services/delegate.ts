import { Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import { CoreUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { PROFILE_FIELD_HANDLERS } from '../handlers/handlers';
import { CoreUserProfileField, CoreUserProfileFieldData, modelNameOf, typeOfField } from './profile-field';

/** Serves one kind of profile field. */
export interface CoreUserProfileFieldHandler extends CoreDelegateHandler {
  /** The site's name for the kind. */
  fieldType: string;
  /** Shows and edits such a field; its inputs are those of CoreUserProfileFieldComponent. */
  getFieldComponent(): Type<unknown>;
  /** What a form's control holds, as the site takes it. By default its text. */
  toSiteValue?(value: unknown): string;
}

/** The kinds of profile fields that the client can show and edit. */
@Injectable({ providedIn: 'root' })
export class CoreUserProfileFieldDelegate extends CoreDelegate<CoreUserProfileFieldHandler> {
  protected override readonly handlerNameProperty = 'fieldType';

  constructor() {
    super('CoreUserProfileFieldDelegate');
    PROFILE_FIELD_HANDLERS.forEach((handler) => this.registerHandler(handler));
  }

  /** Nothing for a kind that the client doesn't know. */
  getFieldComponent(field: CoreUserProfileField): Type<unknown> | undefined {
    return this.handlerFor(field)?.getFieldComponent();
  }

  /** Whether the user would have to fill in a field that can't be shown. */
  hasRequiredUnsupportedField(fields: readonly CoreUserProfileField[] | undefined): boolean {
    return !!fields?.some((field) => CoreUtils.instance.isTrueOrOne(field.required) && !this.handlerFor(field));
  }

  /** What the controls of a form hold, as the site takes it. */
  getDataForFields(
    fields: readonly CoreUserProfileField[],
    values: Readonly<Record<string, unknown>>,
  ): CoreUserProfileFieldData[] {
    return fields.flatMap((field) => {
      const handler = this.handlerFor(field);
      const name = modelNameOf(field);
      if (!handler || !(name in values)) {
        return [];
      }
      const value = handler.toSiteValue?.(values[name]) ?? String(values[name] ?? '');
      return [{ type: typeOfField(field), name, value }];
    });
  }

  /** Before somebody has an account, no site can have switched a handler off. */
  private handlerFor(field: CoreUserProfileField): CoreUserProfileFieldHandler | undefined {
    const type = typeOfField(field);
    return this.getHandler(type, true) ?? (this.enabledHandlers.size ? undefined : this.getHandler(type));
  }
}

export class CoreUserProfileFields extends makeSingleton(CoreUserProfileFieldDelegate) {}
