// Every area adds its functions to the registry when it is loaded.
import './group.ts';
import './mobile.ts';
import './webservice.ts';
