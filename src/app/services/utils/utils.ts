import { Injectable } from '@angular/core';
import { basicLeftCompare, sameAtKeyMissingIsBlank } from './utils/compare';
import {
  arrayToObject,
  filterByRegexp,
  formatTree,
  indexOfRegexp,
  makeMenuFromList,
  mergeArraysWithoutDuplicates,
  objectToArray,
  uniqueArray,
} from './utils/lists';
import {
  DONT_CLONE,
  clone,
  copyProperties,
  emptyArray,
  emptyObject,
  flattenObject,
  isObject,
  notNullOrUndefined,
  objectToArrayOfObjects,
  objectToGetParams,
  objectToKeyValueMap,
  prefixKeys,
  sortAndStringify,
  sortProperties,
  sortValues,
} from './utils/objects';
import {
  allPromises,
  debounce,
  executeOrderedPromises,
  filterEnabledSites,
  ignoreErrors,
  promiseDefer,
  promiseFails,
  promiseWorks,
  timeoutPromise,
  wait,
} from './utils/promises';

/** Promises, objects, lists, and the opening of files and links. Each operation is described where it is defined. */
@Injectable({ providedIn: 'root' })
export class CoreUtilsProvider {
  readonly allPromises = allPromises;
  readonly executeOrderedPromises = executeOrderedPromises;
  readonly timeoutPromise = timeoutPromise;
  readonly ignoreErrors = ignoreErrors;
  readonly promiseWorks = promiseWorks;
  readonly promiseFails = promiseFails;
  readonly promiseDefer = promiseDefer;
  readonly wait = wait;
  readonly debounce = debounce;
  readonly filterEnabledSites = filterEnabledSites;

  readonly DONT_CLONE = DONT_CLONE;
  readonly clone = clone;
  readonly copyProperties = copyProperties;
  readonly isObject = isObject;
  readonly notNullOrUndefined = notNullOrUndefined;
  readonly emptyArray = emptyArray;
  readonly emptyObject = emptyObject;
  readonly objectToArrayOfObjects = objectToArrayOfObjects;
  readonly objectToKeyValueMap = objectToKeyValueMap;
  readonly flattenObject = flattenObject;
  readonly objectToGetParams = objectToGetParams;
  readonly prefixKeys = prefixKeys;
  readonly sortProperties = sortProperties;
  readonly sortAndStringify = sortAndStringify;
  readonly sortValues = sortValues;
  readonly basicLeftCompare = basicLeftCompare;
  readonly sameAtKeyMissingIsBlank = sameAtKeyMissingIsBlank;

  readonly arrayToObject = arrayToObject;
  readonly objectToArray = objectToArray;
  readonly uniqueArray = uniqueArray;
  readonly mergeArraysWithoutDuplicates = mergeArraysWithoutDuplicates;
  readonly filterByRegexp = filterByRegexp;
  readonly indexOfRegexp = indexOfRegexp;
  readonly formatTree = formatTree;
  readonly makeMenuFromList = makeMenuFromList;
}
