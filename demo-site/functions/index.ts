// Every area adds its functions to the registry when it is loaded.
import './auth.ts';
import './group.ts';
import './mobile.ts';
import './user.ts';
import './webservice.ts';
