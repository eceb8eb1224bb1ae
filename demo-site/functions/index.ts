// Every area adds its functions to the registry when it is loaded.
import './auth.ts';
import './block.ts';
import './comments.ts';
import './completion.ts';
import './course-contents.ts';
import './courses.ts';
import './enrol.ts';
import './group.ts';
import './messages.ts';
import './mobile.ts';
import './notifications.ts';
import './people.ts';
import './timeline.ts';
import './user.ts';
import './webservice.ts';
