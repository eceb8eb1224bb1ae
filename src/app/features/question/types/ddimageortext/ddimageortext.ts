import { Component } from '@angular/core';
import { CoreQuestionTextComponent } from '../../components/text/text';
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
  readOnly: boolean;
  places: PicturePlace[];
}

/** Words and small pictures that are dragged to their places on a picture. */
@Component({
  selector: 'addon-qtype-ddimageortext',
  imports: [CoreQuestionDragFrameComponent, CoreQuestionTextComponent],
  template: `
    @if (fields(); as fields) {
      <core-question-drag-frame
        [readOnly]="fields.readOnly"
        [loaded]="loaded()"
        [failed]="failed()"
        (tryAgain)="tryAgain()"
      >
        @if (!failed()) {
          <div #question class="core-question-row addon-qtype-ddimageortext-container">
            <core-question-text [text]="fields.text" (afterRender)="textRendered(question)" />
            <core-question-text
              [text]="fields.ddArea"
              [adaptImg]="false"
              [filter]="false"
              (afterRender)="ddAreaRendered(question)"
            />
          </div>
        }
      </core-question-drag-frame>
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
    const copy = content.ownerDocument.createElement('div');
    copy.append(area);
    const isClosed = area.matches('.readonly') || !!area.querySelector('.readonly');
    return {
      text: htmlWithoutFields(content.querySelector('.qtext')) ?? '',
      ddArea: htmlWithOwnFields(copy, prefixOf(sequenceCheckOf(content)?.name ?? '')) ?? '',
      readOnly: this.review() || isClosed,
      places,
    };
  }

  protected textRendered(question: HTMLElement): void {
    this.partRendered('text', question);
  }

  protected ddAreaRendered(question: HTMLElement): void {
    this.partRendered('area', question);
  }

  protected async setUp(question: HTMLElement): Promise<boolean> {
    const { places, readOnly } = this.fields()!;
    const area = question.querySelector<HTMLElement>('.ddarea')!;
    const size = await sizeOfPicture(area.querySelector<HTMLImageElement>('.dropbackground'));
    if (!size) {
      return false;
    }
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
