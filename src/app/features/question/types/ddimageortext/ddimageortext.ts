/*
 * Shows a question with items to drag onto a picture, in two steps. `read` takes the picture, the
 * items and the places from the site's HTML and script data, and gives nothing if one of them is
 * missing. `setUp` then works on the rendered elements and needs the record that `read` returned:
 * it waits for the picture's size, adds the places and starts the dragging.
 */
import { Component } from '@angular/core';
import { htmlWithOwnFields, htmlWithoutFields, prefixOf, sequenceCheckOf } from '../../services/content';
import { CoreQuestionDragFrameComponent } from '../dragging/drag-frame';
import { CoreQuestionDragTypeComponent } from '../dragging/drag-type';
import { sizeOfPicture } from '../dragging/picture';
import { DragPlaces } from '../dragging/places';
import { scriptDataOf } from '../dragging/script';
import { PicturePlace, addPlaces, picturePlacesOf } from './picture-places';

interface DdimageortextFields {
  text: string;
  /** The picture, the items and the site's field for each place. HTML. */
  ddArea: string;
  /**
   * True in review, or when the area or an element inside it has the class `readonly`.
   */
  readOnly: boolean;
  places: PicturePlace[];
}

/** Words and small pictures that are dragged to their places on a picture. */
@Component({
  selector: 'addon-qtype-ddimageortext',
  imports: [CoreQuestionDragFrameComponent],
  template: `
    @if (fields(); as fields) {
      <core-question-drag-frame
        type="ddimageortext"
        [text]="fields.text"
        [items]="fields.ddArea"
        [readOnly]="fields.readOnly"
        [loaded]="loaded()"
        [failed]="failed()"
        (rendered)="start($event)"
        (tryAgain)="tryAgain()"
      />
    }
  `,
})
export class AddonQtypeDdimageortextComponent extends CoreQuestionDragTypeComponent<DdimageortextFields> {
  protected read(content: HTMLElement): DdimageortextFields | undefined {
    const area = content.querySelector('.ddarea');
    const places = picturePlacesOf(scriptDataOf(content, 'qtype_ddimageortext'));
    if (!area?.querySelector('img.dropbackground') || !area.querySelector('.draghome') || !places.length) {
      return undefined;
    }
    // `htmlWithOwnFields` returns inner HTML, so the area needs a parent to be in the result
    // itself; `setUp` looks for `.ddarea` again. Appending moves it: later lookups in `content` no
    // longer reach inside it.
    const copy = content.ownerDocument.createElement('div');
    copy.append(area);
    return {
      text: htmlWithoutFields(content.querySelector('.qtext')) ?? '',
      ddArea: htmlWithOwnFields(copy, prefixOf(sequenceCheckOf(content)?.name ?? '')) ?? '',
      readOnly: this.review() || area.matches('.readonly') || !!area.querySelector('.readonly'),
      places,
    };
  }

  /**
   * False when the picture gives no size; no places have been added then.
   */
  protected async setUp(question: HTMLElement): Promise<boolean> {
    const { places, readOnly } = this.fields()!;
    const area = question.querySelector<HTMLElement>('.ddarea')!;
    const size = await sizeOfPicture(area.querySelector<HTMLImageElement>('.dropbackground'));
    if (!size) {
      return false;
    }
    // Has to finish before `DragPlaces` is created, whose callback finds the place elements by
    // number in this map.
    const elements = await addPlaces(area, size, places);
    new DragPlaces(
      question,
      area.querySelector<HTMLElement>('.draghomes') ?? area,
      (number) => elements.get(number) ?? null,
      readOnly,
    );
    return true;
  }
}
