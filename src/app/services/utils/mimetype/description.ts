import { Translate } from '@/singletons/platform';
import { ucFirst } from '../text/format';

function translationOf(key: string, params?: object): string | undefined {
  const text = String(Translate.instance.instant(key, params));
  return text === key ? undefined : text;
}

/** The name of a file type in the user's language: its own, that of its kind, or the type itself. */
export function describeType(mimetype: string, extension = '', word = ''): string {
  const [mimetype1, mimetype2 = ''] = mimetype.split('/');
  const params: Record<string, string> = {};
  for (const [name, value] of Object.entries({ mimetype, ext: extension, mimetype1, mimetype2 })) {
    params[name] = value;
    params[name.toUpperCase()] = value.toUpperCase();
    params[ucFirst(name)] = ucFirst(value);
  }

  // A "+" is not allowed in the keys of translated texts.
  return (
    [mimetype, word, 'default']
      .map((name) => translationOf(`assets.mimetypes.${name.replace(/\+/g, '_')}`, { $a: params }))
      .find((text) => text) ?? mimetype
  );
}

export function translateGroupName(name: string): string {
  return translationOf(`assets.mimetypes.group:${name}`) ?? name;
}
