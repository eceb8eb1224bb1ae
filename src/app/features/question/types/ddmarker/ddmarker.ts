/*
 * Shows a question in which markers are dragged onto a picture. read takes the picture area, the
 * fields and the script's data out of the question's HTML; the frame renders them, and its
 * rendered event leads through start in the base class to setUp. The picture's own size has to be
 * known first, because both the markers and the missed zones are placed in its pixels. Without a
 * size, the frame shows a failure that can be tried again.
 */
import { Component } from '@angular/core';
import { htmlWithOwnFields, htmlWithoutFields, prefixOf, sequenceCheckOf } from '../../services/content';
import { CoreQuestionDragFrameComponent } from '../dragging/drag-frame';
import { CoreQuestionDragTypeComponent } from '../dragging/drag-type';
import { sizeOfPicture } from '../dragging/picture';
import { scriptDataOf } from '../dragging/script';
import { DragMarkers } from './markers';
import { showMissedZones } from './zones';

interface DdmarkerFields {
  text: string;
  /** The picture, the markers and the site's field for each. HTML. */
  ddArea: string;
  readOnly: boolean;
  /** What the user should have marked: only told in the review. */
  missed: unknown;
}

/** Markers that are dragged onto a picture. */
@Component({
  selector: 'addon-qtype-ddmarker',
  imports: [CoreQuestionDragFrameComponent],
  template: `
    @if (fields(); as fields) {
      <core-question-drag-frame
        type="ddmarker"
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
export class AddonQtypeDdmarkerComponent extends CoreQuestionDragTypeComponent<DdmarkerFields> {
  protected read(content: HTMLElement): DdmarkerFields | undefined {
    const area = content.querySelector('.ddarea');
    const form = content.querySelector('.ddform');
    const hasAll = area?.querySelector('.droparea img.dropbackground') && area.querySelector('.draghomes .marker');
    if (!area || !hasAll || !content.querySelector('input.choices')) {
      return undefined;
    }
    const missed = scriptDataOf(content, 'qtype_ddmarker');
    const copy = content.ownerDocument.createElement('div');
    // append moves the area and the form rather than copying them, so they are no longer found in
    // content afterwards. The question text and the sequence check are read from what remains
    // there.
    copy.append(area, ...(form ? [form] : []));
    return {
      text: htmlWithoutFields(content.querySelector('.qtext')) ?? '',
      ddArea: htmlWithOwnFields(copy, prefixOf(sequenceCheckOf(content)?.name ?? '')) ?? '',
      readOnly: this.review() || area.matches('.readonly') || !!area.querySelector('.readonly'),
      missed,
    };
  }

  protected async setUp(question: HTMLElement): Promise<boolean> {
    // The frame that triggers this is only rendered while there are fields, so they exist here.
    const { missed, readOnly } = this.fields()!;
    const surface = question.querySelector<HTMLElement>('.droparea')!;
    const size = await sizeOfPicture(surface.querySelector<HTMLImageElement>('.dropbackground'));
    if (!size) {
      return false;
    }
    new DragMarkers(question, size, readOnly);
    showMissedZones(surface, size, missed);
    return true;
  }
}
